/**
 * Whether the meeting of a recording was recorded again on this computer. Recordings without a
 * meeting share the number 0, so they never count as one meeting's, nor does a file that was copied
 * in count as recorded again.
 */
import { basename } from 'node:path';
import { MADE_BY_AN_IMPORT, NO_MEETING } from '../../recordings/recordingNotes.ts';
import {
  everyRecordingIn,
  recordingsFolder,
  stampedAtClock,
} from '../../recordings/recordingsFolder.ts';
import { readSendingNotes } from '../notes/sendingNotes.ts';
import { whatItIsOf } from '../notes/whatItIsOf.ts';
import { findRecording, type RecordingInHand } from './recordingAsItStands.ts';

/**
 * The times in the folders' names say which recordings are later. Once a person has answered a hold for
 * one, at `answeredAtClock`, only those count whose first part began after that.
 */
export async function wasRecordedAgain(
  runFolder: string,
  recording: RecordingInHand,
  answeredAtClock?: number,
): Promise<boolean> {
  const isAnswered = answeredAtClock !== undefined;
  if (!isAnswered && recording.notes.made === MADE_BY_AN_IMPORT) return false;
  const isLater = (folder: string) =>
    stampedAtClock(basename(folder)) > stampedAtClock(recording.id);
  const isAnother = (folder: string) => folder !== recording.folder;
  const folders = await everyRecordingIn(recordingsFolder(runFolder));
  const others = folders.filter(isAnswered ? isAnother : isLater);
  return isOneOfItsMeeting(recording, others, answeredAtClock ?? -Infinity);
}

async function isOneOfItsMeeting(
  recording: RecordingInHand,
  others: readonly string[],
  begunAfterClock: number,
): Promise<boolean> {
  const own = await isOfNow(recording);
  if (own.meetingId === NO_MEETING) return false;
  for (const folder of others) {
    const other = await findRecording(folder);
    if (other === null || other.notes.made === MADE_BY_AN_IMPORT) continue;
    if ((other.notes.parts[0]?.beganAtClock ?? 0) <= begunAfterClock) continue;
    const { council, meetingId } = await isOfNow(other);
    if (council === own.council && meetingId === own.meetingId) return true;
  }
  return false;
}

/** Reads the choices afresh, as a person can make one at any time. */
async function isOfNow({ folder, notes }: RecordingInHand) {
  return whatItIsOf(notes, await readSendingNotes(folder));
}
