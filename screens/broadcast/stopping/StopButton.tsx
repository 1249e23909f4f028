import type { ReactElement } from 'react';
import { Button } from '../../kit/index.ts';
import { STOP_WORDS } from '../words/stopping.ts';

export type StopButtonProps = {
  /** True while the stop is under way or its countdown is about to open. */
  isPending: boolean;
  onPress: () => void;
  takesTheFocus?: boolean;
};

export function StopButton({ isPending, onPress, takesTheFocus }: StopButtonProps): ReactElement {
  return (
    <Button
      variant="danger"
      isPending={isPending}
      onPress={onPress}
      autoFocus={takesTheFocus ?? false}
    >
      {STOP_WORDS.button}
    </Button>
  );
}
