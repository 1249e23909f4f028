import type { ReactElement } from 'react';
import { AskFirstButton } from '../../kit/index.ts';
import type { BroadcastControllerActions } from '../controller/broadcastController.ts';
import type { BroadcastStep } from '../controller/controllerState.ts';
import {
  LABEL_START_AGAIN,
  START_AGAIN_NO,
  START_AGAIN_QUESTION,
  START_AGAIN_YES,
} from '../words/afterALoss.ts';

export type StartTheCaptureAgainQuestionProps = {
  busy: BroadcastStep | null;
  actions: BroadcastControllerActions;
};

/** Asked when the capture has not answered for long. */
export function StartTheCaptureAgainQuestion(
  props: StartTheCaptureAgainQuestionProps,
): ReactElement {
  const { busy, actions } = props;
  const isPending = busy === 'startingAgain';
  return (
    <AskFirstButton
      ask={LABEL_START_AGAIN}
      question={START_AGAIN_QUESTION}
      yes={START_AGAIN_YES}
      no={START_AGAIN_NO}
      isPending={isPending}
      isDisabled={busy !== null && !isPending}
      onYes={actions.startTheCaptureAgain}
    />
  );
}
