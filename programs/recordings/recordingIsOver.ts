/** Whether a recording is over, and so never to be carried on. */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { recordFromJson } from '../../tools/records.ts';
import { isLive } from './noteOperations.ts';
import type { NotesOfARecording } from './recordingNotes.ts';
import { stopMarkerIn } from './markers.ts';

/** The finishing process's own notes beside a recording's. */
export const FINISHING_FILE_NAME = 'finishing.json';
/** For this long, a meeting that nobody stopped may still be carried on. */
const ABANDONED_AFTER_MILLISECONDS = 12 * 60 * 60 * 1000;

/** Fails when the folder cannot be looked in, which must not count as a folder without a Stop. */
export async function isOver(folder: string, notes: NotesOfARecording): Promise<boolean> {
  return (
    !isLive(notes) || (await stopMarkerIn(folder)) !== null || (await whyItIsOver(folder)) !== null
  );
}

/** Why it was settled that the meeting is not to be carried on, or null. */
export async function whyItIsOver(folder: string): Promise<string | null> {
  try {
    const why = recordFromJson(await readFile(join(folder, FINISHING_FILE_NAME), 'utf8'))?.['why'];
    return typeof why === 'string' ? why : null;
  } catch {
    return null;
  }
}

/** Both times are by the calendar clock. `lastRecordedAtClock` is 0 when nothing tells it. */
export function isAbandoned(lastRecordedAtClock: number, nowClock: number): boolean {
  return lastRecordedAtClock > 0 && nowClock - lastRecordedAtClock > ABANDONED_AFTER_MILLISECONDS;
}
