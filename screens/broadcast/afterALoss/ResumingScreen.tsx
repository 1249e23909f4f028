import type { ReactElement, ReactNode } from 'react';
import { Button } from '../../kit/index.ts';
import { Console } from '../console/Console.tsx';
import type { OtherPart } from '../console/ConsoleParts.tsx';
import type { BroadcastControllerActions } from '../controller/broadcastController.ts';
import type { BroadcastControllerState } from '../controller/controllerState.ts';
import { mayHaveGoneOnSince } from '../controller/decisions/captureQuestion.ts';
import { JUDGEMENT_IN_WORDS } from '../words/capture.ts';
import {
  MESSAGE_NOT_RECORDING_UNTIL_ANSWERED,
  MESSAGE_RECORDING_NOT_SENDING,
} from '../words/afterALoss.ts';
import { BROADCAST_STEPS_IN_WORDS } from '../words/steps.ts';
import { meetingName } from '../../words/names.ts';
import { CaptureQuestion } from './CaptureQuestion.tsx';
import { recordingStatus, sinceTheLossLine, waitsForTheAnswer } from './recordingStatus.ts';

export type ResumingScreenProps = {
  state: BroadcastControllerState;
  actions: BroadcastControllerActions;
  /** Stands below the question, set apart from it. */
  children: ReactNode;
  sound: OtherPart;
};

/** Shown while this device takes up a lost broadcast, by itself or after the officer's answer. */
export function ResumingScreen({
  state,
  actions,
  children,
  sound,
}: ResumingScreenProps): ReactElement {
  const { capture, question, busy } = state;
  const sinceTheLoss = sinceTheLossLine(state);
  return (
    <Console
      heading={meetingName(capture.meetingTitle, capture.meetingId)}
      lamp={{ says: resumingStatus(state) }}
      lines={
        sinceTheLoss !== null && <p className="band__line band__line--below">{sinceTheLoss}</p>
      }
      parts={{
        first: {
          isWide: true,
          content: (
            <>
              {question ? (
                <CaptureQuestion
                  question={question}
                  mayHaveGoneOnSince={mayHaveGoneOnSince(capture, Date.now())}
                  busy={busy}
                  actions={actions}
                />
              ) : (
                <div>
                  <Button
                    variant="primary"
                    size="live"
                    isPending={busy === 'carryingOn'}
                    onPress={actions.carryOnLost}
                  >
                    Try again
                  </Button>
                </div>
              )}
              {children}
            </>
          ),
        },
        others: [sound],
      }}
    />
  );
}

function resumingStatus(state: BroadcastControllerState): string {
  const { question, busy, capture, captureNotAnswering } = state;
  if (!captureNotAnswering) {
    if (waitsForTheAnswer(capture)) return MESSAGE_NOT_RECORDING_UNTIL_ANSWERED;
    if (!question && busy === 'carryingOn') return BROADCAST_STEPS_IN_WORDS.carryingOn;
    // While the meeting is paused, silence is recorded and not the room.
    if (capture.paused) return JUDGEMENT_IN_WORDS.paused;
  }
  return recordingStatus(state, MESSAGE_RECORDING_NOT_SENDING);
}
