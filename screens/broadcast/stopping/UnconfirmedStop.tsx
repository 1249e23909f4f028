/*
 * Shows a single stop button, and in its place a question with three answers once it is pressed or
 * was already asked. The parent carries out the stop and reports it through isPending, while this
 * component remembers which answer was pressed.
 */
import { type ReactElement, useState } from 'react';
import { Button, Question, useAsking } from '../../kit/index.ts';
import { STOP_THIS_DEVICE_WORDS as WORDS } from '../words/stopping.ts';

export type UnconfirmedStopProps = {
  ask: string;
  question: string;
  alreadyAsked: boolean;
  isPending: boolean;
  onStop: () => void;
  onStopLeavingItOut: () => void;
  onNotWanted: () => void;
  onQuestionOpen?: (isOpen: boolean) => void;
};

/**
 * Asks whether the meeting was still going on when the device began to record again, as only the
 * officer knows.
 */
export function UnconfirmedStop(props: UnconfirmedStopProps): ReactElement {
  const { isPending, onQuestionOpen } = props;
  const { isAsking, askButton, ask, forget } = useAsking(props.alreadyAsked);
  // isPending does not say which stop is under way. This keeps the pending mark on the button that
  // was pressed and disables the other; for a stop begun elsewhere, the mark falls on the first
  // button.
  const [leavesItOut, setLeavesItOut] = useState(false);
  if (!isAsking) {
    return (
      <Button ref={askButton} variant="danger" onPress={ask}>
        {props.ask}
      </Button>
    );
  }
  return (
    <Question asks={props.question} {...(onQuestionOpen && { onOpenChange: onQuestionOpen })}>
      <Button
        variant="primary"
        isPending={isPending && !leavesItOut}
        isDisabled={isPending && leavesItOut}
        onPress={() => {
          setLeavesItOut(false);
          props.onStop();
        }}
      >
        {WORDS.stopAndKeepTheRecording}
      </Button>
      <Button
        isDisabled={isPending}
        onPress={() => {
          // The question closes here, and the parent is told so that it can drop its own record of
          // asking.
          forget();
          props.onNotWanted();
        }}
      >
        {WORDS.no}
      </Button>
      <Button
        isPending={isPending && leavesItOut}
        isDisabled={isPending && !leavesItOut}
        onPress={() => {
          setLeavesItOut(true);
          props.onStopLeavingItOut();
        }}
      >
        {WORDS.stopAndLeaveItOut}
      </Button>
    </Question>
  );
}
