import { type ReactElement, useState } from 'react';
import { Button, Question } from '../../kit/index.ts';
import type { BroadcastControllerActions } from '../controller/broadcastController.ts';
import type { BroadcastControllerState } from '../controller/controllerState.ts';
import { unconfirmedQuestion } from '../words/afterALoss.ts';
import { STOP_WORDS } from '../words/stopping.ts';
import { StopButton } from './StopButton.tsx';
import { UnconfirmedStop } from './UnconfirmedStop.tsx';

export type StopControlProps = {
  state: BroadcastControllerState;
  actions: BroadcastControllerActions;
  /**
   * True if the question opens at once, as it was asked outside the page or on the screen before.
   */
  isAsked: boolean;
  onNotWanted: () => void;
  onQuestionOpen: (isOpen: boolean) => void;
  onCountDown: () => void;
  /** True while the countdown is about to open. */
  isOpening: boolean;
};

/** Stops this device's broadcast, with a countdown or a question. */
export function StopControl(props: StopControlProps): ReactElement {
  const { state, actions, isAsked, onNotWanted, onQuestionOpen } = props;
  const [wasAsked, setWasAsked] = useState(isAsked);
  if (isAsked && !wasAsked) setWasAsked(true);
  // While the capture is being started again, it would not hear a Stop.
  const isStopping = state.busy === 'stopping' || state.busy === 'startingAgain';
  const { unconfirmedSince } = state.capture;

  if (unconfirmedSince > 0) {
    return (
      <UnconfirmedStop
        ask={STOP_WORDS.button}
        question={unconfirmedQuestion(unconfirmedSince, Date.now())}
        alreadyAsked={isAsked}
        isPending={isStopping}
        onQuestionOpen={onQuestionOpen}
        onStop={actions.stop}
        onStopLeavingItOut={actions.stopLeavingOutTheUnconfirmed}
        onNotWanted={onNotWanted}
      />
    );
  }
  if (isAsked) {
    return (
      <Question asks={STOP_WORDS.question} onOpenChange={onQuestionOpen}>
        <Button variant="primary" isPending={isStopping} onPress={actions.stop}>
          {STOP_WORDS.yes}
        </Button>
        <Button isDisabled={isStopping} onPress={onNotWanted}>
          {STOP_WORDS.no}
        </Button>
      </Question>
    );
  }
  return (
    <StopButton
      isPending={isStopping || props.isOpening}
      onPress={props.onCountDown}
      takesTheFocus={wasAsked}
    />
  );
}
