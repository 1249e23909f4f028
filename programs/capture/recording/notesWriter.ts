/**
 * Writes one recording's notes to the disk: one write at a time, each with the notes as they then
 * are.
 */
import { join } from 'node:path';
import { messageOf } from '../../shared/errors.ts';
import { writeWhole } from '../../shared/files/writeWhole.ts';
import { bootedAtClock } from '../../recordings/notesClocks.ts';
import {
  NOTES_FILE_NAME,
  notesToJson,
  type NotesClocks,
  type NotesOfARecording,
} from '../../recordings/recordingNotes.ts';

export type NotesFileSystem = { writeWhole(path: string, text: string): Promise<void> };

export type NotesWriter = {
  /** Gives true once the notes are on the disk. Calls made during a write share the next one. */
  write(): Promise<boolean>;
  /** True when the last write failed. It is tried again only at the next `write`. */
  isOwed(): boolean;
};

/** Keeps `notes` itself, not a copy, and sets in it when it was last written. */
export function createNotesWriter(
  folder: string,
  notes: NotesOfARecording,
  parts: {
    clocks: NotesClocks;
    log: (line: string) => void;
    fileSystem?: NotesFileSystem | undefined;
  },
): NotesWriter {
  const { clocks, log, fileSystem = { writeWhole } } = parts;
  let owed = false;
  let underWay: Promise<boolean> | null = null;
  let next: Promise<boolean> | null = null;

  async function writeOnce(): Promise<boolean> {
    notes.lastRanAtClock = clocks.clockMilliseconds();
    notes.lastRanBootedAtClock = bootedAtClock(
      notes.lastRanAtClock,
      clocks.sinceBootMilliseconds(),
    );
    try {
      await fileSystem.writeWhole(join(folder, NOTES_FILE_NAME), notesToJson(notes));
    } catch (error) {
      if (!owed) log(`the recording's notes could not be written: ${messageOf(error)}`);
      owed = true;
      return false;
    }
    if (owed) log("the recording's notes have now been written");
    owed = false;
    return true;
  }

  function begin(): Promise<boolean> {
    underWay = writeOnce().finally(() => (underWay = null));
    return underWay;
  }

  return {
    write() {
      if (next !== null) return next;
      if (underWay === null) return begin();
      next = underWay.then(() => {
        next = null;
        return begin();
      });
      return next;
    },
    isOwed: () => owed,
  };
}
