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
  /** From outside the page, or before the screen changed: the question is open already. */
  isAsked: boolean;
  onNotWanted: () => void;
  onQuestionOpen: (isOpen: boolean) => void;
  onCountDown: () => void;
  /** The countdown is about to open. */
  isOpening: boolean;
};

/** How this device's broadcast is stopped: with a countdown, or with the question that matters now. */
export function StopControl(props: StopControlProps): ReactElement {
  const { state, actions, isAsked, onNotWanted, onQuestionOpen } = props;
  const [wasAsked, setWasAsked] = useState(isAsked);
  if (isAsked && !wasAsked) setWasAsked(true);
  // Until the capture is there again, it would hear of no Stop.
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
