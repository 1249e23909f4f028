/**
 * Every recording is one folder. Its name is the recording's id: the council, the meeting and the
 * second in which it went live, as in "abc-1234-20261014T090507Z".
 */
import { mkdir, readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { codeOf } from '../shared/errors.ts';
import { NO_MEETING } from './recordingNotes.ts';

const RECORDINGS_FOLDER = 'recordings';
const MILLISECONDS_IN_A_STAMP = 1000;
export const STAMPS_TRIED_AT_MOST = 60;
const AN_ID = /^[a-z0-9]{1,32}-[0-9]{1,19}-[0-9]{8}T[0-9]{6}Z$/;
const A_STAMP = /^(\d{4})(\d\d)(\d\d)T(\d\d)(\d\d)(\d\d)Z$/;

/** `wentLiveAtMilliseconds` is by the calendar clock. */
export function recordingId(
  council: string,
  meetingId: number,
  wentLiveAtMilliseconds: number,
): string {
  const stamp = new Date(wentLiveAtMilliseconds).toISOString().replaceAll(/[-:]|\.\d+/g, '');
  return `${council}-${meetingId}-${stamp}`;
}

/** Every text must pass this check before it names a folder. */
export function isAnId(text: unknown): text is string {
  return typeof text === 'string' && AN_ID.test(text);
}

export function recordingsFolder(runFolder: string): string {
  return join(runFolder, RECORDINGS_FOLDER);
}

export function recordingFolder(runFolder: string, id: string): string {
  return join(recordingsFolder(runFolder), id);
}

/**
 * Makes the folder of a recording without a meeting, and gives its id. Two in one second would have
 * the same name, so the first free second from the given time on is used. Null when none of those
 * tried is free.
 */
export async function makeAFolderWithoutAMeeting(
  runFolder: string,
  council: string,
  atClock: number,
): Promise<string | null> {
  await mkdir(recordingsFolder(runFolder), { recursive: true });
  for (let later = 0; later < STAMPS_TRIED_AT_MOST; later += 1) {
    const id = recordingId(council, NO_MEETING, atClock + later * MILLISECONDS_IN_A_STAMP);
    try {
      await mkdir(recordingFolder(runFolder, id));
      return id;
    } catch (error) {
      if (codeOf(error) !== 'EEXIST') throw error;
    }
  }
  return null;
}

/** The time that an id's stamp names, or 0 when it names none. */
export function stampedAtClock(id: string): number {
  const stamp = stampOf(id);
  // Other texts must not reach the parser, which takes a mere "5" for a day in May.
  if (!A_STAMP.test(stamp)) return 0;
  return Date.parse(stamp.replace(A_STAMP, '$1-$2-$3T$4:$5:$6Z')) || 0;
}

/** The folders of every recording, oldest first. It fails for a folder that cannot be read. */
export async function everyRecordingIn(recordings: string): Promise<string[]> {
  try {
    const entries = await readdir(recordings, { withFileTypes: true });
    return entries
      .filter((entry) => entry.isDirectory() && isAnId(entry.name))
      .map((entry) => entry.name)
      .sort((one, other) => compare(stampOf(one), stampOf(other)) || compare(one, other))
      .map((id) => join(recordings, id));
  } catch (error) {
    if (codeOf(error) === 'ENOENT') return [];
    throw error;
  }
}

function stampOf(id: string): string {
  return id.slice(id.lastIndexOf('-') + 1);
}

/** Compares by character code, so that the order is the same in every language. */
function compare(one: string, other: string): number {
  return Number(one > other) - Number(one < other);
}
