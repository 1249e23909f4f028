import type { ReactElement } from 'react';
import { AskFirstButton } from './AskFirstButton.tsx';
import { useWorkUnsaved } from '../updates/holdTheUpdate.ts';
import { Button } from './Button.tsx';

export type BackAskingFirstProps = {
  isDisabled?: boolean;
  onBack: () => void;
  /** The button's text. */
  ask?: 'Back' | 'Cancel';
};

/**
 * The Back button for the foot of a screen with something to change. It asks first when there is
 * unsaved work.
 */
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
