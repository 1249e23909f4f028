/**
 * The requests to the transcription service, and the one to vorbels that asks whether a meeting may
 * be transcribed.
 */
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
import type { CallsOf, VorbelsSession } from '../../vorbels/client/vorbelsSession.ts';

/** The same requests once the session is filled in. */
export type TranscriptCalls = CallsOf<typeof import('./transcripts.ts')>;

/**
 * Replaces the general sentence for status 412, which refusedOnceBroadcastAgain recognises.
 */
export const MESSAGE_BROADCAST_AGAIN =
  'This meeting was broadcast again after you opened this transcript, so your changes were not saved and have been cleared. The transcript now shows the new broadcast.';
const MESSAGE_LINE_TAKEN_OUT = 'This line was taken out, so it cannot be corrected.';

/**
 * The session comes first here, as in the module's other exported functions, and that is the
 * argument that TranscriptCalls has filled in.
 */
export async function listTranscriptMeetings(
  session: VorbelsSession,
): Promise<TranscriptMeeting[]> {
  return readMeetingsAnswer(
    await transcriptionRequest('GET', `${of(session.council)}/meetings`, session),
  );
}

export async function readTranscriptionRoster(
  session: VorbelsSession,
): Promise<TranscriptionRosterMember[]> {
  return readRosterAnswer(
    await transcriptionRequest('GET', `${of(session.council)}/roster`, session),
  );
}

/**
 * The `startedAt` of this result has to be kept with the transcript: correctALine, takeOutALine
 * and nameTheSpeakers send it back as `run`.
 */
export async function readTheTranscript(
  session: VorbelsSession,
  meeting: number,
): Promise<TranscriptRecord> {
  const path = `${of(session.council, meeting)}/transcript`;
  return readTranscriptAnswer(await transcriptionRequest('GET', path, session));
}

/**
 * Null means that the answer held no job, or one in a state that is not in JOB_STATES.
 */
export async function readTranscriptionJob(
  session: VorbelsSession,
  meeting: number,
): Promise<TranscriptionJob | null> {
  const path = `${of(session.council, meeting)}/transcribe`;
  return readJobAnswer(await transcriptionRequest('GET', path, session));
}

export async function startTranscribing(session: VorbelsSession, meeting: number): Promise<void> {
  // The content of the answer is not used. How the job is getting on is read separately with
  // readTranscriptionJob.
  await transcriptionRequest('PUT', `${of(session.council, meeting)}/transcribe`, session);
}

/** Null when the meeting has no summary. */
export async function readTheSummary(
  session: VorbelsSession,
  meeting: number,
): Promise<TranscriptSummary | null> {
  try {
    const path = `${of(session.council, meeting)}/summary`;
    // The await has to stay inside the try, or a refused request would get past the catch below.
    return readSummaryAnswer(await transcriptionRequest('GET', path, session));
  } catch (failure) {
    // Only a 404 from this service means that there is no summary. The rest, such as a lost
    // session or a null status for no answer, is still a failure.
    if (failure instanceof TranscriptionError && failure.status === 404) return null;
    throw failure;
  }
}

/** Saves the summary, which the public can then read, even if it was held back before. */
export async function saveTheSummary(
  session: VorbelsSession,
  meeting: number,
  summary: string,
): Promise<void> {
  await transcriptionRequest('PUT', `${of(session.council, meeting)}/summary`, session, {
    summary,
  });
}

/** `run` is the `startedAt` of the transcript that was changed. */
export async function correctALine(
  session: VorbelsSession,
  meeting: number,
  line: { seq: number; text: string; run: string },
): Promise<void> {
  const { seq, text, run } = line;
  const path = `${of(session.council, meeting)}/segments/${seq}`;
  try {
    // A 412 is reworded inside and comes out as a TranscriptionError that still has status 412, so
    // the check for 409 below lets it through unchanged.
    await refusedOnceBroadcastAgain(transcriptionRequest('PATCH', path, session, { text, run }));
  } catch (failure) {
    // For a single line a 409 means that it was taken out. It becomes a ChangedByBoth with a fixed
    // sentence in place of the service's own.
    const isTakenOut = failure instanceof TranscriptionError && failure.status === 409;
    throw isTakenOut ? new ChangedByBoth(MESSAGE_LINE_TAKEN_OUT) : failure;
  }
}

export async function takeOutALine(
  session: VorbelsSession,
  meeting: number,
  { seq, run }: { seq: number; run: string },
): Promise<void> {
  const path = `${of(session.council, meeting)}/segments/${seq}/redact`;
  // A 409 is not translated here, unlike in correctALine, so the service's sentence reaches the
  // screen.
  await refusedOnceBroadcastAgain(transcriptionRequest('PUT', path, session, { run }));
}

/** Replaces all names: a speaker who is left out has none any more. */
export async function nameTheSpeakers(
  session: VorbelsSession,
  meeting: number,
  { names, run }: { names: readonly SpeakerName[]; run: string },
): Promise<void> {
  // `source` tells the service how the name was given, and rosterId is sent only for a councillor.
  // Speaker 0 with the typed name 'Amara Osei' becomes { speaker: 0, name: 'Amara Osei', source:
  // 'free-text' }, without a rosterId key.
  const speakerMap = names.map(({ speaker, name, rosterId }) =>
    rosterId === null
      ? { speaker, name, source: 'free-text' }
      : { speaker, name, source: 'roster', rosterId },
  );
  const path = `${of(session.council, meeting)}/speakers`;
  await refusedOnceBroadcastAgain(transcriptionRequest('PUT', path, session, { speakerMap, run }));
}

/**
 * Fails if the answer has no true or false in it, so a result of false is what the service really
 * said.
 */
export async function readPublicView(session: VorbelsSession, meeting: number): Promise<boolean> {
  const path = `${of(session.council, meeting)}/visibility`;
  return readVisibilityAnswer(await transcriptionRequest('GET', path, session));
}

/** Gives whether the public can now see it, as the service says. */
export async function setPublicView(
  session: VorbelsSession,
  meeting: number,
  visible: boolean,
): Promise<boolean> {
  const path = `${of(session.council, meeting)}/visibility`;
  return readVisibilityAnswer(await transcriptionRequest('PUT', path, session, { visible }));
}

/** vorbels answers this one, so it fails with a VorbelsError. */
export async function readTranscribable(
  session: VorbelsSession,
  meeting: number,
): Promise<TranscribableAnswer> {
  const path = `/info/transcribable/${encodeURIComponent(session.council)}/${meeting}`;
  const { transcribable, reason } = await callVorbels({ method: 'GET', path, session });
  // vorbels says yes with the number 1. Anything else, even true or the text '1', counts as no.
  return { transcribable: transcribable === 1, reason: textOrNull(reason) };
}

/**
 * Builds the start of each path to the transcription service. The council is a text and is
 * encoded; the meeting is a number and needs no encoding. For example, 'a b' and 7 give
 * /councils/a%20b/meetings/7. Comparing with undefined keeps a meeting numbered 0 from being taken
 * for none.
 */
function of(council: string, meeting?: number): string {
  const path = `/councils/${encodeURIComponent(council)}`;
  return meeting === undefined ? path : `${path}/meetings/${meeting}`;
}

/**
 * Takes a request that is already under way and drops its result, since callers only need to know
 * that the change was accepted. On a 412 only the sentence changes: the status stays, so
 * isRunChanged still recognises the failure. Without this step the person would read the general
 * sentence and not learn that the changes are gone.
 */
async function refusedOnceBroadcastAgain(request: Promise<unknown>): Promise<void> {
  try {
    await request;
  } catch (failure) {
    const isRefused = failure instanceof TranscriptionError && failure.status === RUN_CHANGED;
    throw isRefused ? new TranscriptionError(RUN_CHANGED, MESSAGE_BROADCAST_AGAIN) : failure;
  }
}
