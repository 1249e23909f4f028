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
  /** The officer is asked about this too, unless it is 0 or left out. */
  mayHaveGoneOnSince?: number;
  busy: BroadcastStep | null;
  actions: BroadcastControllerActions;
};

/** Asks whether the meeting is still going on. Nothing is sent until the officer answers. */
export function CaptureQuestion(props: CaptureQuestionProps): ReactElement {
  const { question, mayHaveGoneOnSince = 0, busy, actions } = props;
  const { answerWanted, meetingTitle, meetingId } = question;
  const [isOver, setIsOver] = useState(false);
  if (isOver && mayHaveGoneOnSince > 0) {
    return (
      <div className="lost">
        <UnconfirmedStop
          ask={LABEL_THE_MEETING_IS_OVER}
          question={unconfirmedQuestion(mayHaveGoneOnSince, Date.now())}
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
      onOver={mayHaveGoneOnSince > 0 ? () => setIsOver(true) : actions.theMeetingIsOver}
    />
  );
}
