/** How the sending of a recording stands, as the screens are told. */
import { MADE_BY_A_BROADCAST, NO_MEETING } from '../../recordings/recordingNotes.ts';
import { NOBODY, type Recording, type SendingState } from '../../../protocol/finishProtocol.ts';
import {
  isDue,
  isHeld,
  isNotNeeded,
  isRefused,
  isSent,
  uploadBegunBy,
  type SendingNotes,
} from '../notes/sendingNotes.ts';
import type { RecordingAsItStands } from '../recordings/recordingAsItStands.ts';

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

export function sendingAsTheScreensAreTold(
  recording: RecordingAsItStands,
  { goingAs = NOBODY, broadcasting = false }: SendingNow = {},
): SendingAsTold {
  const sending = sendingWord(recording, goingAs);
  const waitsFor = broadcasting ? 'theBroadcast' : (recording.sending.keptWaitingFor ?? 'network');
  return {
    sending,
    waitingFor: sending === 'waiting' ? waitsFor : null,
    sentBytes: bytesHeld(recording.sending, goingAs),
    totalBytes: recording.joinedBytes ?? 0,
  };
}

function sendingWord(
  { notes, isOver, joinedBytes, joinFailedForGood, sending: kept }: RecordingAsItStands,
  goingAs: number,
): SendingState {
  if (notes.fromBeforeTheFinishingJob) return 'undecided';
  if (joinFailedForGood) return 'cannotBeJoined';
  const wasBroadcast = notes.made === MADE_BY_A_BROADCAST;
  if (!wasBroadcast && notes.meetingId === NO_MEETING && !kept.meetingChosen) return 'noMeeting';
  if (isSent(kept)) return 'sent';
  if (isRefused(kept)) return 'refused';
  if (isNotNeeded(kept)) return 'notNeeded';
  if (isHeld(kept)) return 'held';
  if (!isOver || joinedBytes === null || !isDue(kept)) return 'undecided';
  return goingAs === NOBODY ? 'waiting' : 'going';
}

/** While the recording is being sent, another person's upload says nothing of how far it is. */
function bytesHeld(kept: SendingNotes, goingAs: number): number {
  if (isSent(kept)) return kept.bytes;
  const upload = goingAs === NOBODY ? kept.uploads.at(-1) : uploadBegunBy(kept, goingAs);
  return upload?.sentBytes ?? 0;
}
