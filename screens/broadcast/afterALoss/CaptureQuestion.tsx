import { type ReactElement, useState } from 'react';
import type { BroadcastControllerActions } from '../controller/broadcastController.ts';
import type { CaptureQuestion as Question } from '../controller/decisions/captureQuestion.ts';
import type { BroadcastStep } from '../controller/controllerState.ts';
import { UnconfirmedStop } from '../stopping/UnconfirmedStop.tsx';
import { LABEL_THE_MEETING_IS_OVER, unconfirmedQuestion } from '../words/afterALoss.ts';
import { lostBroadcastSentence } from '../words/capture.ts';
import { StillGoingOn } from './StillGoingOn.tsx';

export type CaptureQuestionProps = {
  question: Question;
  /** Since when the recording is unconfirmed; 0 or left out when none of it is. */
  unconfirmedSince?: number;
  busy: BroadcastStep | null;
  actions: BroadcastControllerActions;
};

/** Asks whether the meeting is still going on. Nothing is sent until the officer answers. */
export function CaptureQuestion(props: CaptureQuestionProps): ReactElement {
  const { question, unconfirmedSince = 0, busy, actions } = props;
  const { answerWanted, meetingTitle, meetingId } = question;
  const [isOver, setIsOver] = useState(false);
  // A meeting that is over by now may have gone on for hours after the loss, with only this device's
  // recording of them.
  const mayHaveGoneOn = unconfirmedSince > 0;
  if (isOver && mayHaveGoneOn) {
    return (
      <div className="lost">
        <UnconfirmedStop
          ask={LABEL_THE_MEETING_IS_OVER}
          question={unconfirmedQuestion(unconfirmedSince, Date.now())}
          alreadyAsked
          isPending={busy === 'stopping' || busy === 'endingLost'}
          onStop={actions.stop}
          onStopLeavingItOut={actions.theMeetingIsOver}
          onNotWanted={() => setIsOver(false)}
        />
      </div>
    );
  }
  return (
    <StillGoingOn
      question={lostBroadcastSentence(answerWanted, meetingTitle, meetingId, Date.now())}
      busy={busy}
      onCarryOn={actions.carryOnAfterTheQuestion}
      onOver={mayHaveGoneOn ? () => setIsOver(true) : actions.theMeetingIsOver}
    />
  );
}
