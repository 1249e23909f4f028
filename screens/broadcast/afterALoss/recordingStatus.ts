/** What is said of the recording while this device only records the room, or not even that. */
import type { BroadcastControllerState } from '../controller/controllerState.ts';
import { isRecording } from '../onAir/onAirLines.ts';
import { MESSAGE_NOT_RECORDING_NOT_SENDING } from '../words/afterALoss.ts';
import {
  MESSAGE_CAPTURE_NOT_ANSWERING,
  recordingAgainSentence,
  stoppedSentence,
} from '../words/capture.ts';

type Broadcast = Pick<BroadcastControllerState, 'capture' | 'captureNotAnswering'>;

export function recordingStatus(broadcast: Broadcast, whileRecording: string): string {
  if (broadcast.captureNotAnswering) return MESSAGE_CAPTURE_NOT_ANSWERING;
  return recordsTheRoom(broadcast.capture) ? whileRecording : MESSAGE_NOT_RECORDING_NOT_SENDING;
}

/**
 * False while the adjournment sound is recorded in the room's place, and after a long sleep until
 * the officer has answered whether the meeting is still going on.
 */
export function recordsTheRoom(capture: Broadcast['capture']): boolean {
  return isRecording(capture) && !capture.adjournmentSound && !waitsForTheAnswer(capture);
}

export function waitsForTheAnswer({ answerWanted, beganAgainAt }: Broadcast['capture']): boolean {
  return answerWanted !== null && beganAgainAt === 0;
}

export function sinceTheLossLine({ capture, captureNotAnswering }: Broadcast): string | null {
  const { stoppedAt, beganAgainAt, unconfirmedSince, paused } = capture;
  if (stoppedAt === 0 || paused || captureNotAnswering) return null;
  // After a long sleep nothing is recorded until someone answers.
  return beganAgainAt > 0 && recordsTheRoom(capture)
    ? recordingAgainSentence(stoppedAt, unconfirmedSince || beganAgainAt)
    : stoppedSentence(stoppedAt);
}
