/** What this device's capture is busy with, in words for somebody who isn't signed in. */
import type { DeviceCaptureStatus } from '../../capture/deviceCapture.ts';
import { recordsTheRoom } from '../afterALoss/recordingStatus.ts';
import { MESSAGE_NOT_RECORDING_NOT_SENDING } from '../words/afterALoss.ts';
import { CAPTURE_PHASES_IN_WORDS, JUDGEMENT_IN_WORDS } from '../words/capture.ts';

/** Gives null while the capture is idle. */
export function whatItDoes(status: DeviceCaptureStatus): string | null {
  const { phase, paused } = status;
  if (phase === 'idle') return null;
  if (paused) return JUDGEMENT_IN_WORDS.paused;
  const onlyRecords = phase === 'resuming' || phase === 'recordingOnly';
  if (onlyRecords && !recordsTheRoom(status)) return MESSAGE_NOT_RECORDING_NOT_SENDING;
  return CAPTURE_PHASES_IN_WORDS[phase];
}
