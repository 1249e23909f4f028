/** Recordings as a capture leaves them on the disk, two seconds long, for the finishing to take up. */
import { mkdirSync, utimesSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { addPart } from '../programs/recordings/noteOperations.ts';
import { realNotesClocks } from '../programs/recordings/notesClocks.ts';
import {
  NOTES_FILE_NAME,
  notesToJson,
  partName,
  type ComputerEvidence,
  type NotesOfARecording,
} from '../programs/recordings/recordingNotes.ts';
import { recordingFolder, recordingId } from '../programs/recordings/recordingsFolder.ts';
import { adtsHeaderFor } from '../programs/shared/sound/adts.ts';
import { newNotes, NO_TROUBLE_SEEN } from './newNotes.ts';

export type RecordingMadeHere = { id: string; folder: string };

/**
 * The frame that the encoder makes of silence: sound enough for any program that doesn't decode it.
 */
const FRAME = Buffer.from([...adtsHeaderFor(4), 0x01, 0x18, 0x20, 0x07]);
const FRAMES = 100;
export const SECONDS_RECORDED = 2;

/** What the capture saw in two seconds without any trouble. */
export const CLEAN: ComputerEvidence = {
  ...NO_TROUBLE_SEEN,
  liveMilliseconds: SECONDS_RECORDED * 1000,
  framesRecorded: FRAMES,
};

/** Writes the silent frame that the join keeps, so that no encoder has to make it. */
export function writeTheSilentFrame(runFolder: string): void {
  writeFileSync(join(runFolder, 'silent-frame-48000.aac'), FRAME);
}

/** Writes the recording of a broadcast that was stopped and had no trouble, unless told otherwise. */
export function writeARecording(
  runFolder: string,
  beganAtClock: number,
  changed: Partial<NotesOfARecording> & { partsRecorded?: number },
): RecordingMadeHere & { notes: NotesOfARecording } {
  const { partsRecorded = 1, ...fields } = changed;
  const clocks = { ...realNotesClocks('a'), clockMilliseconds: () => beganAtClock };
  const endedAtClock = beganAtClock + SECONDS_RECORDED * 1000;
  const notes: NotesOfARecording = {
    ...newNotes(clocks),
    state: 'stopped',
    stopPressedAtClock: endedAtClock,
    evidence: CLEAN,
  };
  for (let number = 1; number <= partsRecorded; number += 1) {
    addPart(notes, partName(number), clocks, true);
  }
  Object.assign(notes, fields);
  const id = recordingId(notes.council, notes.meetingId, beganAtClock);
  const folder = recordingFolder(runFolder, id);
  mkdirSync(folder, { recursive: true });
  for (const { file } of notes.parts) {
    writeFileSync(join(folder, file), Buffer.alloc(FRAMES * FRAME.length, FRAME));
    utimesSync(join(folder, file), new Date(endedAtClock), new Date(endedAtClock));
  }
  writeFileSync(join(folder, NOTES_FILE_NAME), notesToJson(notes));
  return { id, folder, notes };
}
