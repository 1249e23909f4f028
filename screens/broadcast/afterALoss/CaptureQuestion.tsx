import type { ReactElement } from 'react';
import type { BroadcastControllerActions } from '../controller/broadcastController.ts';
import type { CaptureQuestion as Question } from '../controller/decisions/captureQuestion.ts';
import type { BroadcastStep } from '../controller/controllerState.ts';
import { lostBroadcastSentence } from '../words/capture.ts';
import { StillGoingOn } from './StillGoingOn.tsx';

export type CaptureQuestionProps = {
  question: Question;
  busy: BroadcastStep | null;
  actions: BroadcastControllerActions;
};

/** Asks whether the meeting is still going on. Nothing is sent until the officer answers. */
export function CaptureQuestion({ question, busy, actions }: CaptureQuestionProps): ReactElement {
  const { answerWanted, meetingTitle, meetingId } = question;
  return (
    <StillGoingOn
      question={lostBroadcastSentence(answerWanted, meetingTitle, meetingId, Date.now())}
      busy={busy}
      onCarryOn={actions.carryOnAfterTheQuestion}
      onOver={actions.theMeetingIsOver}
    />
  );
}
