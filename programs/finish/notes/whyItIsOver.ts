/** Notes that a recording's broadcast is over and why, and tells whether the officer ended it. */
import { isLive } from '../../recordings/noteOperations.ts';
import type { NotesOfARecording } from '../../recordings/recordingNotes.ts';
import { changeTheFinishingFile } from './finishingFile.ts';

/** The reason for a meeting that nobody stopped. */
export const WHY_ABANDONED = 'abandoned';
const THE_OFFICER_ENDED_IT: readonly (string | null)[] = ['stopPressed', 'meetingEnded'];
const A_REASON = /^[A-Za-z]{1,40}$/;

/** Keeps the first reason given. Later calls change nothing, and need no reason. */
export function decideItIsOver(
  folder: string,
  why: string | null,
  decidedAtClock: number,
): Promise<void> {
  return changeTheFinishingFile(folder, (record) => {
    if ((record['why'] ?? null) !== null) return false;
    if (why === null || !A_REASON.test(why)) {
      throw new Error('no reason given for ending the recording');
    }
    Object.assign(record, { why, decidedAtClock });
    return true;
  });
}

/**
 * Whether the officer ended the meeting, by its notes with the Stop and the reason kept. Only then,
 * or when it is abandoned, may vorbels be sent a stop that it never got.
 */
export function theOfficerEndedIt(notes: NotesOfARecording, why: string | null): boolean {
  return !isLive(notes) || THE_OFFICER_ENDED_IT.includes(why);
}
