/** The recording of the broadcast under way: its folder, its notes, and when the room is in it. */
import { recordingFolder } from '../../../recordings/recordingsFolder.ts';
import type { NotesOfARecording } from '../../../recordings/recordingNotes.ts';
import type { BroadcastCore } from '../../core/broadcastCoreParts.ts';
import { createNotesWriter, type NotesWriter } from '../../recording/notesWriter.ts';
import { TICKS_BETWEEN_SYNCS, type PartCounts } from '../../recording/recorder.ts';
import type { CaptureHostParts } from '../captureHostParts.ts';

export type RecordingUnderWay = {
  readonly id: string;
  readonly folder: string;
  readonly notes: NotesOfARecording;
  /** Nothing else writes the notes while the broadcast is under way. */
  readonly writer: NotesWriter;
};

export type PartLength = Pick<PartCounts, 'fileName' | 'frames'>;

type Written = {
  recording: RecordingUnderWay | null;
  ticksSinceTheNotesWereWritten: number;
  /** The core lets the room through to the recorder. */
  recordingTheRoom: boolean;
  /** The parts that the notes named when the meeting was carried on. */
  earlierParts: readonly PartLength[];
  /** When the room was last heard before the latest loss, and when it was recorded again. */
  stoppedAtClock: number;
  beganAgainAtClock: number;
};

export type Recorded = Readonly<Written>;

export function nothingRecordedYet(): Recorded {
  return {
    recording: null,
    ticksSinceTheNotesWereWritten: 0,
    recordingTheRoom: false,
    earlierParts: [],
    stoppedAtClock: 0,
    beganAgainAtClock: 0,
  };
}

export function recordingWith(
  parts: CaptureHostParts,
  id: string,
  notes: NotesOfARecording,
): RecordingUnderWay {
  const { runFolder, notesClocks: clocks, log, notesFileSystem: fileSystem } = parts;
  const folder = recordingFolder(runFolder, id);
  return {
    id,
    folder,
    notes,
    writer: createNotesWriter(folder, notes, { clocks, log, fileSystem }),
  };
}

/** The recording is this broadcast's, and this process's, from now on. */
export function keepTheRecording(
  parts: CaptureHostParts,
  recorded: Written,
  recording: RecordingUnderWay,
  before: Partial<Pick<Written, 'earlierParts' | 'stoppedAtClock'>> = {},
): void {
  Object.assign(recorded, before);
  recorded.recording = recording;
  parts.noteTheRecording(recording.id);
}

/** Gives whether the notes were written. Only the end of a broadcast waits for it. */
export async function writeTheNotes(recorded: Written): Promise<boolean> {
  if (recorded.recording === null) return true;
  recorded.ticksSinceTheNotesWereWritten = 0;
  return recorded.recording.writer.write();
}

export function writeTheNotesWhenDue(recorded: Written): void {
  if (recorded.recording === null) return;
  recorded.ticksSinceTheNotesWereWritten += 1;
  if (recorded.ticksSinceTheNotesWereWritten >= TICKS_BETWEEN_SYNCS) void writeTheNotes(recorded);
}

/** For a gap in the sound: the join fills gaps with silence, but only between parts. */
export function endThePart(core: BroadcastCore, { recordingTheRoom }: Recorded): void {
  if (recordingTheRoom) core.endThePart();
}

export function recordTheRoom(core: BroadcastCore, recorded: Written, atClock: number): void {
  if (recorded.recordingTheRoom || !core.recordTheRoom()) return;
  recorded.recordingTheRoom = true;
  recorded.beganAgainAtClock = atClock;
}

/** Only notes it: the core began to record the room as it went live. */
export function theRoomIsRecorded(recorded: Written): void {
  recorded.recordingTheRoom = true;
}

export function stopRecordingTheRoom(core: BroadcastCore, recorded: Written): void {
  if (!recorded.recordingTheRoom) return;
  core.stopRecordingTheRoom();
  recorded.recordingTheRoom = false;
  recorded.beganAgainAtClock = 0;
}

export function theRoomWasLost(recorded: Written, atClock: number): void {
  recorded.stoppedAtClock = atClock;
}

/** For a recording that was not stopped by the sleep. */
export function theRoomIsHeardAgain(recorded: Written, atClock: number): void {
  recorded.beganAgainAtClock = atClock;
}
