import type { ReactElement } from 'react';
import { useAsking } from '../state/useAsking.ts';
import { Button, type ButtonProps } from './Button.tsx';
import { Question } from './Question.tsx';

export type AskFirstButtonProps = Pick<
  ButtonProps,
  'aria-label' | 'variant' | 'size' | 'isDisabled' | 'isPending'
> & {
  /** The button's text. */
  ask: string;
  question: string;
  yes: string;
  no: string;
  onYes: () => void;
  onNo?: () => void;
  /** Asked elsewhere: the question stands there without a press. */
  alreadyAsked?: boolean;
};

/** A button that gives way to a question. A yes leaves the question open: the caller's work closes it. */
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
