/** How the sending of a recording stands, as the screens are told. */
import { stat } from 'node:fs/promises';
import { join } from 'node:path';
import {
  MADE_BY_A_BROADCAST,
  NO_MEETING,
  type NotesOfARecording,
} from '../../recordings/recordingNotes.ts';
import { NOBODY, type Recording, type SendingState } from '../../../protocol/finishProtocol.ts';
import { JOINED_FILE_NAME, isJoined, joinFailedForGood } from '../joining/joinedRecording.ts';
import { isOver } from '../joining/recordingOver.ts';
import {
  isDue,
  isHeld,
  isNotNeeded,
  isRefused,
  isSent,
  readSendingNotes,
  uploadBegunBy,
  type SendingNotes,
} from './sendingNotes.ts';

export type SendingAsTold = Pick<Recording, 'sending' | 'waitingFor' | 'sentBytes' | 'totalBytes'>;

/** What is known only while the process runs, and stands in no file. */
export type SendingNow = {
  /** The person as whom the recording is being sent now. */
  goingAs?: number;
  /** The capture counts as broadcasting. */
  broadcasting?: boolean;
};

/** How long the screens show that a recording was sent. */
export const SENT_LINE_KEPT_FOR_MILLISECONDS = 24 * 60 * 60 * 1000;

export async function sendingAsTheScreensAreTold(
  folder: string,
  notes: NotesOfARecording,
  { goingAs = NOBODY, broadcasting = false }: SendingNow = {},
): Promise<SendingAsTold> {
  const kept = await readSendingNotes(folder);
  const sending = await sendingWord(folder, notes, kept, goingAs);
  const waitsFor = broadcasting ? 'theBroadcast' : (kept.keptWaitingFor ?? 'network');
  return {
    sending,
    waitingFor: sending === 'waiting' ? waitsFor : null,
    sentBytes: bytesHeld(kept, goingAs),
    totalBytes: await lengthOf(join(folder, JOINED_FILE_NAME)),
  };
}

async function sendingWord(
  folder: string,
  notes: NotesOfARecording,
  kept: SendingNotes,
  goingAs: number,
): Promise<SendingState> {
  if (notes.fromBeforeTheFinishingJob) return 'undecided';
  if (await joinFailedForGood(folder)) return 'cannotBeJoined';
  const wasBroadcast = notes.made === MADE_BY_A_BROADCAST;
  if (!wasBroadcast && notes.meetingId === NO_MEETING && !kept.meetingChosen) return 'noMeeting';
  if (isSent(kept)) return 'sent';
  if (isRefused(kept)) return 'refused';
  if (isNotNeeded(kept)) return 'notNeeded';
  if (isHeld(kept)) return 'held';
  const isReadyToGo = (await isOver(folder, notes)) && (await isJoined(folder)) && isDue(kept);
  if (!isReadyToGo) return 'undecided';
  return goingAs === NOBODY ? 'waiting' : 'going';
}

/** While the recording is being sent, another person's upload says nothing of how far it is. */
function bytesHeld(kept: SendingNotes, goingAs: number): number {
  if (isSent(kept)) return kept.bytes;
  const upload = goingAs === NOBODY ? kept.uploads.at(-1) : uploadBegunBy(kept, goingAs);
  return upload?.sentBytes ?? 0;
}

async function lengthOf(path: string): Promise<number> {
  try {
    const file = await stat(path);
    return file.isFile() ? file.size : 0;
  } catch {
    return 0;
  }
}
