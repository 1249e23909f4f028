/**
 * Tells when a recording's sound was recorded, by the times at which its part files were last
 * written.
 */
import { stat } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { codeOf } from '../shared/errors.ts';
import { withoutUnconfirmedEnd } from './noteOperations.ts';
import type { NotesOfARecording } from './recordingNotes.ts';
import { stampedAtClock } from './recordingsFolder.ts';

/** The last sound known to be the meeting's: when its broadcast stopped. 0 when there is none. */
export function lastSoundAt(folder: string, notes: NotesOfARecording): Promise<number> {
  return lastRecordedAt(folder, withoutUnconfirmedEnd(notes));
}

/** The last sound at all, confirmed or not. 0 when there is none. */
export async function lastRecordedAt(folder: string, notes: NotesOfARecording): Promise<number> {
  const times = await Promise.all(notes.parts.map(({ file }) => writtenAt(join(folder, file))));
  return Math.floor(Math.max(0, ...times));
}

/** Has a time for a recording without sound too: the Stop press, or else what its name says. */
export async function recordedAt(folder: string, notes: NotesOfARecording): Promise<number> {
  const latest = Math.max(await lastRecordedAt(folder, notes), notes.stopPressedAtClock);
  return latest === 0 ? stampedAtClock(basename(folder)) : latest;
}

async function writtenAt(path: string): Promise<number> {
  try {
    return (await stat(path)).mtimeMs;
  } catch (error) {
    if (codeOf(error) === 'ENOENT' || codeOf(error) === 'ENOTDIR') return 0;
    throw error;
  }
}
