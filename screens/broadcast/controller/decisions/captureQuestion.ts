/** The question that the officer is asked after a loss, while the capture waits for the answer. */
import type { AnswerWanted } from '../../../../protocol/captureProtocol.ts';
import type { DeviceCaptureStatus } from '../../../capture/deviceCapture.ts';
import type { RecordingsDecision } from './decideOnTheRecordings.ts';

export type CaptureQuestion = {
  recording: string | null;
  meetingId: number;
  meetingTitle: string | null;
  answerWanted: AnswerWanted;
  recordingTheRoom: boolean;
};

export function questionFromTheDecision(
  decision: RecordingsDecision,
  status: DeviceCaptureStatus,
): CaptureQuestion | null {
  if (decision.do !== 'waitForTheAnswer') return null;
  const { recording } = decision;
  const { meetingId, meetingTitle, answerWanted } = recording ?? status;
  if (answerWanted === null) return null;
  return {
    recording: recording === null ? status.recording : recording.id,
    meetingId,
    meetingTitle,
    answerWanted,
    recordingTheRoom: recording === null && status.beganAgainAt > 0,
  };
}
