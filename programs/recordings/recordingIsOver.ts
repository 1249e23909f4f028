/** Whether a recording is over, and so never to be carried on. */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { recordFromJson } from '../../tools/records.ts';
import { stopMarkerIn } from './markers.ts';
import {
  copyOf,
  isLive,
  noteThatStopWasPressed,
  unconfirmedPartsAtTheEnd,
} from './noteOperations.ts';
import type { NotesOfARecording } from './recordingNotes.ts';
import { lastRecordedAt, type PartsWritten } from './recordingTimes.ts';

/** The finishing process's own notes beside a recording's. */
export const FINISHING_FILE_NAME = 'finishing.json';
/** For this long, a meeting that nobody stopped may still be carried on. */
const ABANDONED_AFTER_MILLISECONDS = 12 * 60 * 60 * 1000;

/** Fails when the folder cannot be looked in, which must not count as a folder without a Stop. */
export async function isOver(folder: string, notes: NotesOfARecording): Promise<boolean> {
  return isOverBy(await notesWithTheStop(folder, notes), await whyItIsOver(folder));
}

/** Takes the notes with the Stop, and why the finishing process counts the recording as over. */
export function isOverBy(notes: NotesOfARecording, why: string | null): boolean {
  return !isLive(notes) || why !== null;
}

/**
 * The notes with a Stop that the full disk did not let into them, and that an empty file marks.
 * Fails as `isOver` does.
 */
export async function notesWithTheStop(
  folder: string,
  notes: NotesOfARecording,
): Promise<NotesOfARecording> {
  // Such notes already say all that a marker could.
  if (!isLive(notes) && unconfirmedPartsAtTheEnd(notes) === 0) return notes;
  const marker = await stopMarkerIn(folder);
  if (marker === null) return notes;
  const stopped = copyOf(notes);
  noteThatStopWasPressed(stopped, notes.stopPressedAtClock, marker === 'stopped');
  return stopped;
}

/** Why it was settled that the meeting is not to be carried on, or null. */
async function whyItIsOver(folder: string): Promise<string | null> {
  try {
    return whyIn(recordFromJson(await readFile(join(folder, FINISHING_FILE_NAME), 'utf8')));
  } catch {
    return null;
  }
}

/** The reason in finishing.json, already read. */
export function whyIn(finishing: Record<string, unknown> | null): string | null {
  const why = finishing?.['why'];
  return typeof why === 'string' ? why : null;
}

/** Whether nobody has come back to a meeting that was lost. `nowClock` is the calendar clock's. */
export function isAbandoned(
  notes: NotesOfARecording,
  written: PartsWritten,
  nowClock: number,
): boolean {
  const lastAtClock = lastRecordedAt(written) || notes.lastRanAtClock;
  return lastAtClock > 0 && nowClock - lastAtClock > ABANDONED_AFTER_MILLISECONDS;
}
