/** The recordings of a simulated computer: what the officer, the disk and ve-zevoda know of each. */
import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { recordFromJson } from '../../../tools/records.ts';
import { sendingNotesIn } from '../../../programs/finish/notes/sendingNotes.ts';
import { whatItIsOf } from '../../../programs/finish/notes/whatItIsOf.ts';
import { FINISHING_FILE_NAME } from '../../../programs/recordings/recordingIsOver.ts';
import type { NotesOfARecording } from '../../../programs/recordings/recordingNotes.ts';

export type Known = {
  readonly id: string;
  readonly folder: string;
  readonly notes: NotesOfARecording;
  /** When it began, by the calendar clock, as all times here. */
  readonly beganAt: number;
  endedAt: number;
  /** A Stop, or the officer's word that the meeting is over, was answered. */
  isEnded: boolean;
  /** True from the press on until it is settled: a process can note it, and die before it answers. */
  isBeingSetAside: boolean;
  /** The officer was told that it is off the list. */
  isSetAside: boolean;
  isRemoved: boolean;
};

/** An upload as ve-zevoda has it. */
export type Upload = {
  readonly address: string;
  readonly person: number;
  readonly council: string;
  /** Null for a log. */
  readonly meeting: number | null;
  readonly length: number;
  offset: number;
  /** The recording whose bytes came, once some did. */
  recording: string | null;
  state: 'arriving' | 'beingPassedOn' | 'passedOn';
  /** The program was told, truly or not, that it is there no more. */
  isSaidToHaveGone: boolean;
};

/** The name of a meeting in this simulation. */
export const meetingKey = (council: string, meeting: number) => `${council}/${meeting}`;

export function newlyKnown(made: Pick<Known, 'id' | 'folder' | 'notes'>, now: number): Known {
  return {
    ...made,
    beganAt: made.notes.parts[0]?.beganAtClock ?? now,
    endedAt: now,
    isEnded: made.notes.state === 'stopped',
    isBeingSetAside: false,
    isSetAside: false,
    isRemoved: false,
  };
}

export function asItStands({ folder, notes }: Known) {
  const path = join(folder, FINISHING_FILE_NAME);
  const record = (existsSync(path) && recordFromJson(readFileSync(path, 'utf8'))) || {};
  const kept = sendingNotesIn(record);
  const { council, meetingId: meeting } = whatItIsOf(notes, kept);
  return {
    kept,
    isOver: notes.state === 'stopped' || typeof record['why'] === 'string',
    meeting,
    key: meetingKey(council, meeting),
  };
}
