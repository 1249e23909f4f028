import type { ReactElement } from 'react';
import { AskFirstButton } from './AskFirstButton.tsx';
import { useWorkUnsaved } from '../updates/holdTheUpdate.ts';
import { Button } from './Button.tsx';

export type BackAskingFirstProps = {
  isDisabled?: boolean;
  onBack: () => void;
  /** What the button says. */
  ask?: 'Back' | 'Cancel';
};

/** For the foot of a screen on which something can be changed. */
export function BackAskingFirst(props: BackAskingFirstProps): ReactElement {
  const { isDisabled = false, onBack, ask = 'Back' } = props;
  if (!useWorkUnsaved()) return <Button onPress={onBack}>{ask}</Button>;
  return (
    <AskFirstButton
      ask={ask}
      isDisabled={isDisabled}
      question="Go back without saving? What you have changed here is not saved."
      yes="Go back without saving"
      no="Stay here"
      onYes={onBack}
    />
  );
}
