/** Words for the lamp while this device only records the room. */
import type { BroadcastControllerState } from '../controller/controllerState.ts';
import { isRecording } from '../onAir/onAirLines.ts';
import { MESSAGE_NOT_RECORDING_NOT_SENDING } from '../words/afterALoss.ts';
import { MESSAGE_CAPTURE_NOT_ANSWERING } from '../words/capture.ts';

type Broadcast = Pick<BroadcastControllerState, 'capture' | 'captureNotAnswering'>;

export function recordingStatus(broadcast: Broadcast, whileRecording: string): string {
  if (broadcast.captureNotAnswering) return MESSAGE_CAPTURE_NOT_ANSWERING;
  return isRecording(broadcast.capture) ? whileRecording : MESSAGE_NOT_RECORDING_NOT_SENDING;
}
