import type { ReactElement } from 'react';
import { useAsking } from '../state/useAsking.ts';
import { Button, type ButtonProps } from './Button.tsx';
import { Question } from './Question.tsx';

export type AskFirstButtonProps = Pick<
  ButtonProps,
  'aria-label' | 'variant' | 'size' | 'isDisabled' | 'isPending'
> & {
  /** The text of the button that leads to the question. */
  ask: string;
  question: string;
  yes: string;
  no: string;
  onYes: () => void;
  onNo?: () => void;
  /** True when the question is shown without a press, as something else has asked it. */
  alreadyAsked?: boolean;
};

/**
 * A button that is replaced by a question when it is pressed. After a yes, the question stays until
 * the caller's work removes it.
 */
export function AskFirstButton(props: AskFirstButtonProps): ReactElement {
  const { ask, question, yes, no, onYes, onNo, alreadyAsked, isPending = false, ...button } = props;
  const asking = useAsking(alreadyAsked);
  if (!asking.isAsking) {
    return (
      <Button {...button} ref={asking.askButton} onPress={asking.ask}>
        {ask}
      </Button>
    );
  }
  return (
    <Question asks={question}>
      <Button
        variant="primary"
        isPending={isPending}
        isDisabled={button.isDisabled ?? false}
        onPress={onYes}
      >
        {yes}
      </Button>
      <Button
        isDisabled={isPending}
        onPress={() => {
          asking.forget();
          onNo?.();
        }}
      >
        {no}
      </Button>
    </Question>
  );
}
