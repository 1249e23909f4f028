/** The question that the officer is asked after a loss, while the capture waits for the answer. */
import {
  RECORDED_AT_ONCE_WITHIN_MILLISECONDS,
  type AnswerWanted,
} from '../../../../protocol/captureProtocol.ts';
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
  { beganAgainAt, unconfirmedSince }: DeviceCaptureStatus,
  now: number,
): number {
  // Another sleep may have come since, so the room may have been recorded before `beganAgainAt` too.
  const sinceTheLastSleep = now - beganAgainAt;
  const inAll = now - unconfirmedSince - RECORDED_AT_ONCE_WITHIN_MILLISECONDS;
  const isWorthAsking = Math.max(sinceTheLastSleep, inAll) >= WORTH_ASKING_ABOUT_MILLISECONDS;
  return isWorthAsking ? unconfirmedSince : 0;
}
