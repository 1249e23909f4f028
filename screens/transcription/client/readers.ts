/**
 * Reads the transcription service's answers. An entry that lacks something it needs is left out.
 */
import { isARecord, isOneOf, textIn } from '../../../tools/records.ts';
import { addressInTheArchive } from '../../vorbels/addresses.ts';
import { numberOrNull, recordsIn, textOrNull } from '../../vorbels/client/values.ts';
import { SOMETHING_UNEXPECTED_TEXT } from '../../vorbels/client/vorbelsError.ts';
import {
  JOB_STATES,
  type TranscriptMeeting,
  type TranscriptRecord,
  type TranscriptSummary,
  type TranscriptionJob,
  type TranscriptionRosterMember,
} from './records.ts';
import { TranscriptionError } from './transcriptionError.ts';

/**
 * Only the outer object is certain. Each value stays unknown until a reader has checked it, and a
 * missing key arrives as undefined.
 */
type Answer = Readonly<Record<string, unknown>>;

/**
 * flatMap does the filtering: an empty array drops the entry, and a plain object is kept as one
 * result. Only the id and the start are essential; a missing title becomes null and a missing
 * count 0.
 */
export function readMeetingsAnswer({ meetings }: Answer): TranscriptMeeting[] {
  return recordsIn(meetings).flatMap((entry) => {
    const meetingId = textIn(entry, 'meetingId');
    const startedAt = textIn(entry, 'startedAt');
    if (meetingId === null || startedAt === null) return [];
    return {
      meetingId,
      title: textOrNull(entry['title']),
      live: entry['status'] === 'live',
      startedAt,
      lineCount: numberOrNull(entry['segmentCount']) ?? 0,
      summaryHeld: entry['summaryHeld'] === true,
    };
  });
}

export function readRosterAnswer({ members }: Answer): TranscriptionRosterMember[] {
  return recordsIn(members).flatMap((member) => {
    // An id has to be a text, so a member with the number 4 as its id is left out.
    const [id, name] = [textIn(member, 'id'), textIn(member, 'name')];
    if (id === null || name === null) return [];
    return {
      id,
      name,
      party: textOrNull(member['party']),
      ward: textOrNull(member['ward']),
      photo: addressInTheArchive(member['photo']),
    };
  });
}

export function readTranscriptAnswer({ canonical }: Answer): TranscriptRecord {
  const { meta, segments, speakerNames } = isARecord(canonical) ? canonical : {};
  const startedAt = isARecord(meta) ? textIn(meta, 'startedAt') : null;
  // Here a missing part fails the whole read, because an empty transcript would look as if nothing
  // had been said. Single bad lines are only left out further down.
  if (!isARecord(meta) || startedAt === null || !Array.isArray(segments)) throw notUnderstood();
  // The keys of a JSON object are texts, so '0' is turned into the number 0 to match the `speaker`
  // of the lines. A name that is not a text is skipped, which leaves that speaker without one.
  const named = Object.entries(isARecord(speakerNames) ? speakerNames : {});
  return {
    live: textIn(meta, 'endedAt') === null,
    startedAt,
    speakerNames: new Map(
      named.flatMap(([speaker, name]) =>
        typeof name === 'string' ? [[Number(speaker), name]] : [],
      ),
    ),
    lines: recordsIn(segments).flatMap((segment) => {
      const { seq, speaker, text } = segment;
      if (typeof seq !== 'number' || typeof speaker !== 'number' || typeof text !== 'string') {
        return [];
      }
      // A line without a start is still worth showing, so it is placed at 0 seconds.
      const start = numberOrNull(segment['start']) ?? 0;
      return { seq, start, speaker, text, corrected: segment['corrected'] === true };
    }),
  };
}

/**
 * Null covers both an answer without a summary record and a record without a text. A missing
 * version counts as 0, so councilSaved is true only from a version above 0.
 */
export function readSummaryAnswer({ canonical }: Answer): TranscriptSummary | null {
  if (!isARecord(canonical)) return null;
  const text = textIn(canonical, 'summary');
  if (text === null) return null;
  return {
    text,
    councilSaved: (numberOrNull(canonical['version']) ?? 0) > 0,
    held: canonical['held'] === true,
  };
}

export function readJobAnswer({ job }: Answer): TranscriptionJob | null {
  // A state outside JOB_STATES gives null, the same as no job at all, so callers meet only the
  // states that they know.
  if (!isARecord(job) || !isOneOf(JOB_STATES, job['state'])) return null;
  // A reason of nothing but spaces becomes null, while a real one is kept untrimmed.
  const heldBack = textIn(job, 'heldBack');
  return {
    state: job['state'],
    failure: textOrNull(job['failure']),
    lines: numberOrNull(job['lines']),
    heldBack: heldBack?.trim() ? heldBack : null,
  };
}

export function readVisibilityAnswer({ visible }: Answer): boolean {
  // No default is taken here, as a guess could tell the council the wrong thing about what the
  // public sees.
  if (typeof visible !== 'boolean') throw notUnderstood();
  return visible;
}

function notUnderstood(): TranscriptionError {
  // The status is 200 because the request itself succeeded and only its content is unusable. That
  // also keeps it apart from the checks for 401, 404, 409 and 412.
  return new TranscriptionError(200, SOMETHING_UNEXPECTED_TEXT);
}
