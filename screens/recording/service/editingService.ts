/**
 * What vorbels can do to one meeting's recording. Each request fails with a `VorbelsError` whose
 * message can be shown as it is.
 */
import type { callVorbels } from '../../vorbels/client/callVorbels.ts';
import { MEETING_GONE_TEXT } from '../../vorbels/meetings/meetingChanges.ts';
import { notUnderstood, signedOut } from '../../vorbels/client/refusals.ts';
import { VorbelsError } from '../../vorbels/client/vorbelsError.ts';
import type { Stretch } from '../keptPieces.ts';
import {
  readEditAnswer,
  readKeyFramesAnswer,
  readPauseSearchAnswer,
  readVersionsAnswer,
  readWaveformAnswer,
  Unreadable,
} from './readers.ts';
import type { EditRecord, JobState, KeyFrames, PauseSearch, VersionsRecord } from './records.ts';
import type { VorbelsSession } from '../../vorbels/client/vorbelsSession.ts';

type Answer = Record<string, unknown>;

/**
 * The object goes into the body of a split as it stands, under `to`, so its key names are part of
 * the request.
 */
export type SecondPartGoesTo = { newMeeting: true } | { eventId: number };

export type EditingService = {
  readTheVersions(): Promise<VersionsRecord>;
  readTheEdit(editId: number): Promise<EditRecord>;
  /** `range` is in the time of the version that the new one is made from. */
  trimTheRecording(fromAssetId: number, range: Stretch): Promise<EditRecord>;
  /**
   * `pauses` are the pauses that are cut, in the original's time. A spoken sentence takes the place
   * of each.
   */
  keepThePieces(
    fromAssetId: number,
    keep: readonly Stretch[],
    pauses: readonly Stretch[],
  ): Promise<EditRecord>;
  splitTheRecording(
    fromAssetId: number,
    split: { atMs: number; endMs: number; to: SecondPartGoesTo },
  ): Promise<EditRecord>;
  putAVersionBack(assetId: number, fromAssetId: number): Promise<void>;
  /**
   * The answer may already hold the pauses. While the search goes on, `lookForPauses` follows its
   * `editId` through `readTheEdit`.
   */
  findThePauses(): Promise<PauseSearch>;
  /**
   * `loadTheWaveform` repeats this request for the same asset, so it serves both to start the work
   * and to ask how far it is.
   */
  askForTheWaveform(assetId: number): Promise<JobState>;
  /**
   * There is no edit to follow here: `findTheKeyFrames` repeats this same request until the state
   * is done or failed.
   */
  askForTheKeyFrames(): Promise<KeyFrames>;
};

/** Said when the meeting has had a new version since the page was read. */
export const RECORDING_HAS_CHANGED_TEXT =
  'The recording has changed since this page read it. Read it again.';

/**
 * The keys are matched exactly against the `message` of a refusal, capitals included. A word that
 * isn't listed is left to the status rule at the end of `inWords`.
 */
const REFUSALS_IN_WORDS = new Map([
  ['Event Not Found', MEETING_GONE_TEXT],
  ['Edit Not Found', 'Ondraval has no record of that edit. Read the versions again.'],
]);

export function createEditingService(
  call: typeof callVorbels,
  session: VorbelsSession,
  meetingId: number,
): EditingService {
  // `inWords` throws for a failed call, so `read` runs only on an answer that came through. The
  // `try` therefore deals with reading alone.
  async function send<Read>(
    request: { method: 'GET' | 'POST'; body?: Answer },
    path: string,
    read: (answer: Answer) => Read,
  ): Promise<Read> {
    const answer = await call({ ...request, session, path: `/editing/${path}` }).catch(inWords);
    try {
      return read(answer);
    } catch (error) {
      // Only `Unreadable` means that the answer had the wrong shape. Any other error from a reader
      // is passed on unchanged, so a programming mistake isn't reported as a bad answer.
      throw error instanceof Unreadable ? notUnderstood(answer) : error;
    }
  }
  // Encoded because it becomes one segment of the path. A slash in it would otherwise split the
  // segment in two.
  const councilPath = encodeURIComponent(session.council);
  // For meeting 12, the operation `trim` goes to `/editing/trim/`, then the council, then `/12`.
  // Without a body, the request has no `body` key at all.
  const post = <Read>(operation: string, read: (answer: Answer) => Read, body?: Answer) =>
    send(
      { method: 'POST', ...(body && { body }) },
      `${operation}/${councilPath}/${meetingId}`,
      read,
    );

  return {
    readTheVersions: () =>
      send({ method: 'GET' }, `versions/${councilPath}/${meetingId}`, readVersionsAnswer),
    // An edit is addressed by its own id, not by the meeting's.
    readTheEdit: (editId) =>
      send({ method: 'GET' }, `edit/${councilPath}/${editId}`, readEditAnswer),
    trimTheRecording(fromAssetId, { from, to }) {
      return post('trim', readEditAnswer, { fromAssetId, startMs: from, endMs: to });
    },
    // This is the same `trim` operation as above, and the body tells the two apart: `startMs` and
    // `endMs` there, a `keep` list here. `pauses` is left out when there are none.
    keepThePieces(fromAssetId, keep, pauses) {
      return post('trim', readEditAnswer, {
        fromAssetId,
        keep: keep.map(asSent),
        ...(pauses.length > 0 && { pauses: pauses.map(asSent) }),
      });
    },
    // The split is spread flat, so `atMs`, `endMs` and `to` stand beside `fromAssetId` in the
    // body.
    splitTheRecording: (fromAssetId, split) =>
      post('split', readEditAnswer, { fromAssetId, ...split }),
    // The answer is still read, so one without a readable edit fails here. The edit itself is then
    // dropped, and the caller learns only that the request was answered.
    async putAVersionBack(assetId, fromAssetId) {
      await post('restore', readEditAnswer, { assetId, fromAssetId });
    },
    findThePauses: () => post('pauses', readPauseSearchAnswer),
    askForTheWaveform: (assetId) => post('waveform', readWaveformAnswer, { assetId }),
    askForTheKeyFrames: () => post('keyframes', readKeyFramesAnswer),
  };
}

/**
 * Stretches travel as pairs: `{ from: 1000, to: 4000 }` is sent as `[1000, 4000]`.
 */
function asSent({ from, to }: Stretch): [number, number] {
  return [from, to];
}

/**
 * Rethrows a failed call, in words where it can. Errors of another class, and those without a text
 * in `message`, go on untouched. The rewritten ones keep the status and the answer, so callers
 * such as `stateOfAFailure` can still judge by them.
 */
function inWords(error: unknown): never {
  const word = error instanceof VorbelsError ? error.answer?.['message'] : null;
  if (!(error instanceof VorbelsError) || typeof word !== 'string' || word === '') throw error;
  const { status, answer } = error;
  // Tested before the table, because this refusal has to become a signed-out error and not just
  // another sentence.
  if (word === 'Account Not Found') throw signedOut(answer);
  const sentence = REFUSALS_IN_WORDS.get(word);
  if (sentence !== undefined) throw new VorbelsError(status, sentence, answer);
  // With status 200, vorbels gives the reason as a sentence that can be shown.
  throw status === 200 ? new VorbelsError(status, word, answer) : error;
}
