/** Reads vorbels's answers about recordings. What can't be read throws `Unreadable`. */
import { isARecord, isOneOf, textIn } from '../../../tools/records.ts';
import { textOrNull } from '../../vorbels/client/values.ts';
import type { KeptPiece, KeptPieces, Stretch } from '../keptPieces.ts';
import {
  JOB_STATES,
  KEY_FRAME_STATES,
  type ArchivedRecording,
  type AvailableRecording,
  type CurrentVersion,
  type EditRecord,
  type JobState,
  type KeyFrames,
  type PauseSearch,
  type RecordingVersion,
  type VersionsRecord,
} from './records.ts';

type Answer = Record<string, unknown>;

/**
 * Carries no message, as nobody is meant to see it: `send` knows it by its class and replaces it.
 */
export class Unreadable extends Error {}

/**
 * Reads the whole answer or throws. A single bad entry in `versions` fails all of it, so the
 * screens don't get a list with gaps.
 */
export function readVersionsAnswer(answer: Answer): VersionsRecord {
  // Decided before anything else is read, as the other fields aren't needed when there is no
  // recording. A flag that is neither true nor false is unreadable.
  if (answer['recordingAvailable'] === false) return { available: false };
  must(answer['recordingAvailable'] === true);
  const original = recordIn(answer, 'original');
  return {
    available: true,
    original: {
      ...readArchivedRecording(original),
      keyframes: readKeyFrames(original['keyframes']),
    },
    current: readCurrentVersion(recordIn(answer, 'current')),
    versions: listOf(answer['versions'], readVersion),
    busy: readBusy(answer['busy']),
    lastFailure: readLastFailure(answer['lastFailure']),
  };
}

/**
 * Only `id` and `state` are required here. The other fields fall back to null, or to an empty
 * `kind`, but a `pausesMs` that is present and malformed still throws.
 */
export function readEditAnswer(answer: Answer): EditRecord {
  const edit = recordIn(answer, 'edit');
  return {
    id: whole(edit['id']),
    kind: textIn(edit, 'kind') ?? '',
    state: readJobState(edit),
    failure: textOrNull(edit['failure']),
    toAssetId: wholeOrNull(edit['toAssetId']),
    secondEventId: wholeOrNull(edit['secondEventId']),
    pausesMs: readPauses(edit['pausesMs']),
  };
}

export function readPauseSearchAnswer(answer: Answer): PauseSearch {
  const pauses = recordIn(answer, 'pauses');
  return {
    state: readJobState(pauses),
    editId: wholeOrNull(pauses['editId']),
    pausesMs: readPauses(pauses['pausesMs']),
  };
}

export function readWaveformAnswer(answer: Answer): JobState {
  return readJobState(recordIn(answer, 'waveform'));
}

/**
 * The record may stand under `keyframes` or be the answer itself; both shapes are read alike.
 */
export function readKeyFramesAnswer(answer: Answer): KeyFrames {
  return readKeyFrames(answer['keyframes'] ?? answer);
}

function readCurrentVersion(given: Answer): CurrentVersion {
  return {
    ...readArchivedRecording(given),
    kept: readKeptPieces(given['kept']),
    sentencePauses: readPauses(given['sentencePauses']) ?? [],
  };
}

/**
 * Extends the reading of a current version with its history. A missing count of pauses becomes 0,
 * and a flag is set only by a literal `true`, so 1 or "true" counts as false.
 */
function readVersion(given: unknown): RecordingVersion {
  must(isARecord(given));
  return {
    ...readCurrentVersion(given),
    pauses: wholeOrNull(given['pauses']) ?? 0,
    split: given['split'] === true,
    secondMeeting: readSecondMeeting(given['secondMeeting']),
    madeAtMs: wholeOrNull(given['madeAtMs']),
    madeBy: textOrNull(given['madeBy']),
    joined: given['joined'] === true,
  };
}

function readArchivedRecording(given: Answer): ArchivedRecording {
  const file = textIn(given, 'file');
  must(file !== null);
  return { assetId: whole(given['assetId']), file };
}

/**
 * vorbels says where a piece begins in the version only when it doesn't follow the piece before it.
 */
function readKeptPieces(given: unknown): KeptPieces {
  // Pieces are read in order, and this adds up their lengths. `[0, 1000]` followed by `[3000,
  // 5000]` gives `at` 0 for the first and 1000 for the second.
  let lengthSoFar = 0;
  return listOrNull(given, (piece): KeptPiece => {
    must(Array.isArray(piece) && (piece.length === 2 || piece.length === 3));
    // The default applies only when the third number is absent. A null in its place has already
    // failed in `whole`.
    const [from, to, at = lengthSoFar] = piece.map(whole) as [number, number, number?];
    lengthSoFar += to - from;
    return { from, to, at };
  });
}

function readPauses(given: unknown): Stretch[] | null {
  return listOrNull(given, (pause) => {
    must(Array.isArray(pause) && pause.length === 2);
    const [from, to] = pause.map(whole) as [number, number];
    // An empty or reversed pause makes the answer unreadable.
    must(from < to);
    return { from, to };
  });
}

function readKeyFrames(given: unknown): KeyFrames {
  must(isARecord(given));
  const { state } = given;
  must(isOneOf(KEY_FRAME_STATES, state));
  // Frames may lie between whole milliseconds, so `whole` would refuse good ones: 1001.5 passes
  // here, while -1 and NaN throw. The order is kept as given, so callers can't count on a sorted
  // list.
  const keyframesMs = listOrNull(given['keyframesMs'], (frame) => {
    must(typeof frame === 'number' && Number.isFinite(frame) && frame >= 0);
    return frame;
  });
  return { state, keyframesMs };
}

function readJobState({ state }: Answer): JobState {
  must(isOneOf(JOB_STATES, state));
  return state;
}

/**
 * Needs both the id and the title. With one of them missing the result is null, and the version is
 * still read.
 */
function readSecondMeeting(given: unknown): RecordingVersion['secondMeeting'] {
  if (!isARecord(given)) return null;
  const [id, title] = [wholeOrNull(given['id']), textIn(given, 'title')];
  return id === null || title === null ? null : { id, title };
}

/**
 * `state` may be any text here; it isn't checked against `JOB_STATES` as the state of an edit is.
 */
function readBusy(given: unknown): AvailableRecording['busy'] {
  if (!isARecord(given)) return null;
  const [kind, state] = [textIn(given, 'kind'), textIn(given, 'state')];
  const editId = wholeOrNull(given['editId']);
  return editId === null || kind === null || state === null ? null : { editId, kind, state };
}

/**
 * Without a text for the failure there is nothing to tell, so the time and the person are dropped
 * too.
 */
function readLastFailure(given: unknown): AvailableRecording['lastFailure'] {
  const failure = isARecord(given) ? textOrNull(given['failure']) : null;
  if (!isARecord(given) || failure === null) return null;
  return { failure, atMs: wholeOrNull(given['atMs']), by: textOrNull(given['by']) };
}

/**
 * The assertion narrows the type for the lines after the call, which is why the readers can use a
 * checked value without a cast.
 */
function must(isSo: boolean): asserts isSo {
  if (!isSo) throw new Unreadable();
}

function recordIn(answer: Answer, name: string): Answer {
  const value = answer[name];
  must(isARecord(value));
  return value;
}

function listOf<Item>(given: unknown, read: (item: unknown) => Item): Item[] {
  must(Array.isArray(given));
  return given.map(read);
}

/**
 * A missing list and a null one both give null, while an empty list stays empty. Anything else
 * that isn't an array throws.
 */
function listOrNull<Item>(given: unknown, read: (item: unknown) => Item): Item[] | null {
  return given === undefined || given === null ? null : listOf(given, read);
}

function whole(value: unknown): number {
  const number = wholeOrNull(value);
  must(number !== null);
  return number;
}

/**
 * Zero passes. 1.5, -1, the text "7" and numbers beyond the safe integers give null, which `whole`
 * turns into a throw.
 */
function wholeOrNull(value: unknown): number | null {
  return typeof value === 'number' && Number.isSafeInteger(value) && value >= 0 ? value : null;
}
