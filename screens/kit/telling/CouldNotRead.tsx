import type { ReactElement } from 'react';
import { Button } from '../buttons/Button.tsx';
import { FormMessage } from './FormMessage.tsx';
import { intoView } from './intoView.ts';

/** Shown in the place of something that could not be read. */
export function CouldNotRead({
  message,
  onTryAgain,
  isPending = false,
}: {
  message: string;
  onTryAgain: () => void;
  isPending?: boolean;
}): ReactElement {
  return (
    <div ref={intoView} className="stack">
      <FormMessage message={message} />
      <Button onPress={onTryAgain} isPending={isPending}>
        Try again
      </Button>
    </div>
  );
}
