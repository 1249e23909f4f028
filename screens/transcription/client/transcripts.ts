/** What the screens ask of the transcription service; and vorbels, whether a meeting may be transcribed. */
import { ChangedByBoth } from '../../kit/state/changedByMany.ts';
import { callVorbels } from '../../vorbels/client/callVorbels.ts';
import { textOrNull } from '../../vorbels/client/values.ts';
import {
  readJobAnswer,
  readMeetingsAnswer,
  readRosterAnswer,
  readSummaryAnswer,
  readTranscriptAnswer,
  readVisibilityAnswer,
} from './readers.ts';
import type {
  SpeakerName,
  TranscribableAnswer,
  TranscriptMeeting,
  TranscriptRecord,
  TranscriptSummary,
  TranscriptionJob,
  TranscriptionRosterMember,
} from './records.ts';
import { RUN_CHANGED, TranscriptionError } from './transcriptionError.ts';
import { transcriptionRequest } from './transcriptionRequest.ts';

/** For parts that are given some of it. */
export type TranscriptCalls = typeof import('./transcripts.ts');

export const MESSAGE_BROADCAST_AGAIN =
  'This meeting was broadcast again after you opened this transcript, so your changes were not saved and have been cleared. The transcript now shows the new broadcast.';
const MESSAGE_LINE_TAKEN_OUT = 'This line was taken out, so it cannot be corrected.';

export async function listTranscriptMeetings(
  token: string,
  council: string,
): Promise<TranscriptMeeting[]> {
  return readMeetingsAnswer(await transcriptionRequest('GET', `${of(council)}/meetings`, token));
}

export async function readTranscriptionRoster(
  token: string,
  council: string,
): Promise<TranscriptionRosterMember[]> {
  return readRosterAnswer(await transcriptionRequest('GET', `${of(council)}/roster`, token));
}

export async function readTheTranscript(
  token: string,
  council: string,
  meeting: number,
): Promise<TranscriptRecord> {
  const path = `${of(council, meeting)}/transcript`;
  return readTranscriptAnswer(await transcriptionRequest('GET', path, token));
}

export async function readTranscriptionJob(
  token: string,
  council: string,
  meeting: number,
): Promise<TranscriptionJob | null> {
  const path = `${of(council, meeting)}/transcribe`;
  return readJobAnswer(await transcriptionRequest('GET', path, token));
}

export async function startTranscribing(
  token: string,
  council: string,
  meeting: number,
): Promise<void> {
  await transcriptionRequest('PUT', `${of(council, meeting)}/transcribe`, token);
}

/** Null when the meeting has none. */
export async function readTheSummary(
  token: string,
  council: string,
  meeting: number,
): Promise<TranscriptSummary | null> {
  try {
    const path = `${of(council, meeting)}/summary`;
    return readSummaryAnswer(await transcriptionRequest('GET', path, token));
  } catch (failure) {
    if (failure instanceof TranscriptionError && failure.status === 404) return null;
    throw failure;
  }
}

/** It is then no longer held back from the public. */
export async function saveTheSummary(
  token: string,
  council: string,
  meeting: number,
  summary: string,
): Promise<void> {
  await transcriptionRequest('PUT', `${of(council, meeting)}/summary`, token, { summary });
}

/** `run` is the `startedAt` of the transcript that was changed. */
export async function correctALine(
  token: string,
  council: string,
  meeting: number,
  line: { seq: number; text: string; run: string },
): Promise<void> {
  const { seq, text, run } = line;
  const path = `${of(council, meeting)}/segments/${seq}`;
  try {
    await refusedOnceBroadcastAgain(transcriptionRequest('PATCH', path, token, { text, run }));
  } catch (failure) {
    const isTakenOut = failure instanceof TranscriptionError && failure.status === 409;
    throw isTakenOut ? new ChangedByBoth(MESSAGE_LINE_TAKEN_OUT) : failure;
  }
}

export async function takeOutALine(
  token: string,
  council: string,
  meeting: number,
  { seq, run }: { seq: number; run: string },
): Promise<void> {
  const path = `${of(council, meeting)}/segments/${seq}/redact`;
  await refusedOnceBroadcastAgain(transcriptionRequest('PUT', path, token, { run }));
}

/** Those left out have no name any more. */
export async function nameTheSpeakers(
  token: string,
  council: string,
  meeting: number,
  { names, run }: { names: readonly SpeakerName[]; run: string },
): Promise<void> {
  const speakerMap = names.map(({ speaker, name, rosterId }) =>
    rosterId === null
      ? { speaker, name, source: 'free-text' }
      : { speaker, name, source: 'roster', rosterId },
  );
  const path = `${of(council, meeting)}/speakers`;
  await refusedOnceBroadcastAgain(transcriptionRequest('PUT', path, token, { speakerMap, run }));
}

export async function readPublicView(
  token: string,
  council: string,
  meeting: number,
): Promise<boolean> {
  const path = `${of(council, meeting)}/visibility`;
  return readVisibilityAnswer(await transcriptionRequest('GET', path, token));
}

/** Gives what the service then says. */
export async function setPublicView(
  token: string,
  council: string,
  meeting: number,
  visible: boolean,
): Promise<boolean> {
  const path = `${of(council, meeting)}/visibility`;
  return readVisibilityAnswer(await transcriptionRequest('PUT', path, token, { visible }));
}

/** Fails as every request to vorbels does. */
export async function readTranscribable(
  token: string,
  council: string,
  meeting: number,
): Promise<TranscribableAnswer> {
  const path = `/info/transcribable/${encodeURIComponent(council)}/${meeting}`;
  const { transcribable, reason } = await callVorbels({ method: 'GET', path, token });
  return { transcribable: transcribable === 1, reason: textOrNull(reason) };
}

function of(council: string, meeting?: number): string {
  const path = `/councils/${encodeURIComponent(council)}`;
  return meeting === undefined ? path : `${path}/meetings/${meeting}`;
}

async function refusedOnceBroadcastAgain(request: Promise<unknown>): Promise<void> {
  try {
    await request;
  } catch (failure) {
    const isRefused = failure instanceof TranscriptionError && failure.status === RUN_CHANGED;
    throw isRefused ? new TranscriptionError(RUN_CHANGED, MESSAGE_BROADCAST_AGAIN) : failure;
  }
}
