/**
 * All that the folder of one recording says of it, read at one moment, so that every question about
 * the recording has its answer from the same reading. Whoever has waited since, for vorbels or for
 * a join, reads the recording again before deciding anything.
 */
import { stat } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { isOverBy, notesWithTheStop, whyIn } from '../../recordings/recordingIsOver.ts';
import { readNotes, type NotesOfARecording } from '../../recordings/recordingNotes.ts';
import { JOINED_FILE_NAME } from '../joining/joinedRecording.ts';
import { readFinishingFile } from '../notes/finishingFile.ts';
import { sendingNotesIn, type SendingNotes } from '../notes/sendingNotes.ts';

/** What stays as it is while no capture holds the recording, and so may be kept over a wait. */
export type RecordingInHand = {
  readonly id: string;
  readonly folder: string;
  readonly notes: NotesOfARecording;
};

/** The notes have the Stop in them, even one that only an empty file marks. */
export type RecordingAsItStands = RecordingInHand & {
  readonly isOver: boolean;
  /** Why the finishing process counts it as over, or null. */
  readonly why: string | null;
  readonly sending: SendingNotes;
  readonly joinFailedForGood: boolean;
  /** The length of the joined file, or null while there is none. */
  readonly joinedBytes: number | null;
};

/** Null for a folder whose notes cannot be read. */
export async function findRecording(folder: string): Promise<RecordingInHand | null> {
  const notes = await readNotes(folder);
  return notes && { id: basename(folder), folder, notes };
}

/** Fails for a folder that cannot be looked in, as nobody knows then whether its meeting is over. */
export async function asItStands({
  id,
  folder,
  notes: asWritten,
}: RecordingInHand): Promise<RecordingAsItStands> {
  const notes = await notesWithTheStop(folder, asWritten);
  const finishing = (await readFinishingFile(folder)) ?? {};
  const why = whyIn(finishing);
  return {
    id,
    folder,
    notes,
    isOver: isOverBy(notes, why),
    why,
    sending: sendingNotesIn(finishing),
    joinFailedForGood: finishing['joinFailedForGood'] === true,
    joinedBytes: await lengthOf(join(folder, JOINED_FILE_NAME)),
  };
}

async function lengthOf(path: string): Promise<number | null> {
  const found = await stat(path).catch(() => null);
  return found?.isFile() ? found.size : null;
}
