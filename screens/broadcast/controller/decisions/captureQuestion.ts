/** The question that the officer is asked after a loss, while the capture waits for the answer. */
import type { AnswerWanted } from '../../../../protocol/captureProtocol.ts';
import type { DeviceCaptureStatus } from '../../../capture/deviceCapture.ts';
import type { RecordingsDecision } from './decideOnTheRecordings.ts';

const WORTH_ASKING_ABOUT_MILLISECONDS = 60_000;

export type CaptureQuestion = {
  recording: string | null;
  meetingId: number;
  meetingTitle: string | null;
  answerWanted: AnswerWanted;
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
  };
}

/**
 * Since when the meeting may have gone on with only this device's recording of it. 0 also for a
 * recording of moments, which the officer isn't asked about.
 */
export function mayHaveGoneOnSince(
  { unconfirmedSince }: Pick<DeviceCaptureStatus, 'unconfirmedSince'>,
  now: number,
): number {
  return now - unconfirmedSince < WORTH_ASKING_ABOUT_MILLISECONDS ? 0 : unconfirmedSince;
}
