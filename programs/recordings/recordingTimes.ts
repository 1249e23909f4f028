/**
 * Tells when a recording's sound was recorded, by the times at which its part files were last
 * written.
 */
import { stat } from 'node:fs/promises';
import { join } from 'node:path';
import { codeOf } from '../shared/errors.ts';
import { unconfirmedPartsAtTheEnd } from './noteOperations.ts';
import type { NotesOfARecording } from './recordingNotes.ts';
import { stampedAtClock } from './recordingsFolder.ts';

/** For each part in the notes, in order, when its file was last written. Null for a missing one. */
export type PartsWritten = readonly (number | null)[];

/** Fails for a part that cannot be looked at, unless `look` gives something in its place. */
export function whenThePartsWereWritten(
  folder: string,
  { parts }: NotesOfARecording,
  look = writtenAt,
): Promise<PartsWritten> {
  return Promise.all(parts.map(({ file }) => look(join(folder, file))));
}

export async function writtenAt(path: string): Promise<number | null> {
  try {
    const found = await stat(path);
    return found.isFile() ? found.mtimeMs : null;
  } catch (error) {
    if (codeOf(error) === 'ENOENT' || codeOf(error) === 'ENOTDIR') return null;
    throw error;
  }
}

/**
 * The last sound known to be the meeting's: when its broadcast stopped. 0 when there is none. Once
 * the recording is over, the notes have to be those with the Stop.
 */
export function lastSoundAt(notes: NotesOfARecording, written: PartsWritten): number {
  return lastRecordedAt(written.slice(0, notes.parts.length - unconfirmedPartsAtTheEnd(notes)));
}

/** The last sound at all, confirmed or not. 0 when there is none. */
export function lastRecordedAt(written: PartsWritten): number {
  return Math.floor(Math.max(0, ...written.map((atClock) => atClock ?? 0)));
}

/** Has a time for a recording without sound too: the Stop press, or else what its id says. */
export function recordedAt(id: string, notes: NotesOfARecording, written: PartsWritten): number {
  return Math.max(lastRecordedAt(written), notes.stopPressedAtClock) || stampedAtClock(id);
}
