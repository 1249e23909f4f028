/**
 * vorbels's editing of one meeting's recording. Each request fails with a `VorbelsError` whose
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

type Answer = Record<string, unknown>;

export type SecondPartGoesTo = { newMeeting: true } | { eventId: number };

export type EditingService = {
  readTheVersions(token: string): Promise<VersionsRecord>;
  readTheEdit(token: string, editId: number): Promise<EditRecord>;
  /** Times are those of the version that the new one is made from. */
  trimTheRecording(token: string, fromAssetId: number, range: Stretch): Promise<EditRecord>;
  /** The pauses cut are told in the original's time: a spoken sentence takes their place. */
  keepThePieces(
    token: string,
    fromAssetId: number,
    keep: readonly Stretch[],
    pauses: readonly Stretch[],
  ): Promise<EditRecord>;
  splitTheRecording(
    token: string,
    fromAssetId: number,
    split: { atMs: number; endMs: number; to: SecondPartGoesTo },
  ): Promise<EditRecord>;
  putAVersionBack(token: string, assetId: number, fromAssetId: number): Promise<void>;
  findThePauses(token: string): Promise<PauseSearch>;
  askForTheWaveform(token: string, assetId: number): Promise<JobState>;
  askForTheKeyFrames(token: string): Promise<KeyFrames>;
};

/** When an edit was made from a version that is no longer in use. */
export const RECORDING_HAS_CHANGED_TEXT =
  'The recording has changed since this page read it. Read it again.';

const REFUSALS_IN_WORDS = new Map([
  ['Event Not Found', MEETING_GONE_TEXT],
  ['Edit Not Found', 'Ondraval has no record of that edit. Read the versions again.'],
]);

export function createEditingService(
  call: typeof callVorbels,
  council: string,
  meetingId: number,
): EditingService {
  async function send<Read>(
    request: { method: 'GET' | 'POST'; token: string; body?: Answer },
    path: string,
    read: (answer: Answer) => Read,
  ): Promise<Read> {
    const answer = await call({ ...request, path: `/editing/${path}` }).catch(inWords);
    try {
      return read(answer);
    } catch (error) {
      throw error instanceof Unreadable ? notUnderstood(answer) : error;
    }
  }
  const councilPath = encodeURIComponent(council);
  const post = <Read>(
    token: string,
    operation: string,
    read: (answer: Answer) => Read,
    body?: Answer,
  ) =>
    send(
      { method: 'POST', token, ...(body && { body }) },
      `${operation}/${councilPath}/${meetingId}`,
      read,
    );

  return {
    readTheVersions: (token) =>
      send({ method: 'GET', token }, `versions/${councilPath}/${meetingId}`, readVersionsAnswer),
    readTheEdit: (token, editId) =>
      send({ method: 'GET', token }, `edit/${councilPath}/${editId}`, readEditAnswer),
    trimTheRecording(token, fromAssetId, { from, to }) {
      return post(token, 'trim', readEditAnswer, { fromAssetId, startMs: from, endMs: to });
    },
    keepThePieces(token, fromAssetId, keep, pauses) {
      return post(token, 'trim', readEditAnswer, {
        fromAssetId,
        keep: keep.map(asSent),
        ...(pauses.length > 0 && { pauses: pauses.map(asSent) }),
      });
    },
    splitTheRecording: (token, fromAssetId, split) =>
      post(token, 'split', readEditAnswer, { fromAssetId, ...split }),
    async putAVersionBack(token, assetId, fromAssetId) {
      await post(token, 'restore', readEditAnswer, { assetId, fromAssetId });
    },
    findThePauses: (token) => post(token, 'pauses', readPauseSearchAnswer),
    askForTheWaveform: (token, assetId) => post(token, 'waveform', readWaveformAnswer, { assetId }),
    askForTheKeyFrames: (token) => post(token, 'keyframes', readKeyFramesAnswer),
  };
}

function asSent({ from, to }: Stretch): [number, number] {
  return [from, to];
}

function inWords(error: unknown): never {
  const word = error instanceof VorbelsError ? error.answer?.['message'] : null;
  if (!(error instanceof VorbelsError) || typeof word !== 'string' || word === '') throw error;
  const { status, answer } = error;
  if (word === 'Account Not Found') throw signedOut(answer);
  const sentence = REFUSALS_IN_WORDS.get(word);
  if (sentence !== undefined) throw new VorbelsError(status, sentence, answer);
  // With a yes's status, vorbels says why not in a sentence of its own.
  throw status === 200 ? new VorbelsError(status, word, answer) : error;
}
