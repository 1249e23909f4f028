import type { ReactElement } from 'react';
import { AskFirstButton } from './AskFirstButton.tsx';
import { Button } from './Button.tsx';

export type BackAskingFirstProps = {
  /** Something that was changed would be lost. */
  asks: boolean;
  isDisabled?: boolean;
  onBack: () => void;
  /** What the button says. */
  ask?: 'Back' | 'Cancel';
};

/** For the foot of a screen on which something can be changed. */
export function BackAskingFirst(props: BackAskingFirstProps): ReactElement {
  const { asks, isDisabled = false, onBack, ask = 'Back' } = props;
  if (!asks) return <Button onPress={onBack}>{ask}</Button>;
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
