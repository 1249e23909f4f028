import type { ReactElement } from 'react';
import { FileTrigger } from 'react-aria-components/FileTrigger';
import { Button, isolated } from '../../kit/index.ts';
import { PHOTO_TYPES } from './photoAsJpeg.ts';
import { type Councillor, photoMayBeChanged } from './roster.ts';

export type PhotoButtonProps = {
  councillor: Councillor;
  isDisabled: boolean;
  isPending: boolean;
  onChosen: (photo: File) => void;
};

export function PhotoButton(props: PhotoButtonProps): ReactElement | null {
  const { councillor, isDisabled, isPending, onChosen } = props;
  if (!photoMayBeChanged(councillor)) return null;
  const text = councillor.photo === null ? 'Add a photo' : 'Change the photo';
  return (
    <FileTrigger
      acceptedFileTypes={PHOTO_TYPES}
      onSelect={(files) => files?.[0] && onChosen(files[0])}
    >
      <Button
        variant="quiet"
        isPending={isPending}
        isDisabled={isDisabled && !isPending}
        {...(!isPending && { 'aria-label': `${text} of ${isolated(councillor.name)}` })}
      >
        {isPending ? 'Adding…' : text}
      </Button>
    </FileTrigger>
  );
}
