/** One recording on this computer as the screens are told of it. */
import { stat } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { withoutUnconfirmedEnd } from '../../recordings/noteOperations.ts';
import {
  MADE_BY_AN_IMPORT,
  type NotedPart,
  type NotesOfARecording,
} from '../../recordings/recordingNotes.ts';
import { HELD_WORDS, type Recording } from '../../../protocol/finishProtocol.ts';
import { isOneOf } from '../../../tools/records.ts';
import { SAMPLES_IN_A_FRAME } from '../../shared/sound/soundFormat.ts';
import { isJoined } from '../joining/joinedRecording.ts';
import { isOver } from '../joining/recordingOver.ts';
import {
  sendingAsTheScreensAreTold,
  SENT_LINE_KEPT_FOR_MILLISECONDS,
} from '../notes/sendingAsTold.ts';
import {
  isDue,
  isReleased,
  isSent,
  isSetAside,
  readSendingNotes,
  type SendingNotes,
} from '../notes/sendingNotes.ts';
import { councilOf, meetingOf, titleOf } from '../recordings/whatItIsOf.ts';

/** What no file of the recording can say. */
export type FactsOfTheMoment = {
  readonly joining: boolean;
  readonly joinFailed: boolean;
  /** The person as whom it is being sent, or NOBODY. */
  readonly goingAs: number;
  /** The capture counts as broadcasting. */
  readonly broadcasting: boolean;
  /** How much of it has gone so far, counting the upload request under way. */
  readonly bytesWritten: number;
  readonly nowClock: number;
  /** When Broadcast this meeting was last pressed on this device. 0 for never. */
  readonly lastPressedAtClock: number;
};

/** Fails for a folder that can't be read, as nobody knows then whether its meeting is over. */
export async function recordingForScreens(
  folder: string,
  notes: NotesOfARecording,
  facts: FactsOfTheMoment,
): Promise<Recording> {
  const kept = await readSendingNotes(folder);
  const { sending, waitingFor, sentBytes, totalBytes } = await sendingAsTheScreensAreTold(
    folder,
    notes,
    facts,
  );
  const over = await isOver(folder, notes);
  const joined = await isJoined(folder);
  const isHeld = sending === 'held';
  const { sentAtClock, joinedSilentFrames } = kept;
  return {
    id: basename(folder),
    council: await councilOf(folder, notes),
    meetingId: await meetingOf(folder, notes),
    meetingTitle: await titleOf(folder, notes),
    over,
    joined,
    joining: facts.joining,
    joinFailed: facts.joinFailed,
    lastSoundAt: await lastWrittenAt(folder, withoutUnconfirmedEnd(notes).parts),
    lastRecordedAt: await lastWrittenAt(folder, notes.parts),
    sending,
    waitingFor,
    sentBytes: sending === 'going' ? Math.max(sentBytes, facts.bytesWritten) : sentBytes,
    totalBytes,
    made: notes.made,
    beganAt:
      notes.made === MADE_BY_AN_IMPORT
        ? notes.stopPressedAtClock
        : (notes.parts[0]?.beganAtClock ?? 0),
    lengthSeconds: lengthSecondsOf(notes, kept, joined),
    heldBecause: isHeld && isOneOf(HELD_WORDS, kept.heldBecause) ? kept.heldBecause : null,
    dueBecause: isDue(kept) || isSent(kept) || isHeld ? [...kept.dueBecause] : [],
    silenceFilledSeconds:
      joined && joinedSilentFrames !== null ? secondsOf(joinedSilentFrames, notes) : null,
    released: isReleased(kept),
    setAside: isSetAside(kept),
    sentAt: sentAtClock,
    sentLineShown:
      sending === 'sent' && sentLineIsShown(sentAtClock, facts.lastPressedAtClock, facts.nowClock),
    refusedBecause: sending === 'refused' ? kept.refusedBecause : null,
    answerWanted: over ? null : notes.answerWanted,
  };
}

/**
 * The line is shown for a day, or until the next broadcast. A clock set back since the send doesn't
 * end it.
 */
function sentLineIsShown(
  sentAtClock: number,
  lastPressedAtClock: number,
  nowClock: number,
): boolean {
  return (
    sentAtClock > 0 &&
    sentAtClock > lastPressedAtClock &&
    nowClock - sentAtClock < SENT_LINE_KEPT_FOR_MILLISECONDS
  );
}

function lengthSecondsOf(
  notes: NotesOfARecording,
  { joinedMilliseconds }: SendingNotes,
  joined: boolean,
): number | null {
  if (joined && joinedMilliseconds !== null) return Math.floor(joinedMilliseconds / 1000);
  return notes.evidence && secondsOf(notes.evidence.framesRecorded, notes);
}

function secondsOf(frames: number, { sampleRate }: NotesOfARecording): number {
  return sampleRate === 0 ? 0 : Math.floor((frames * SAMPLES_IN_A_FRAME) / sampleRate);
}

/**
 * When the last of the parts was written, or 0 when none has a file. A part that can't be looked at
 * is left out, unlike in the rules that decide by these times: the rest is still to be shown.
 */
async function lastWrittenAt(folder: string, parts: readonly NotedPart[]): Promise<number> {
  const times = parts.map(async ({ file }) => {
    const found = await stat(join(folder, file)).catch(() => null);
    return Math.floor(found?.mtimeMs ?? 0);
  });
  return Math.max(0, ...(await Promise.all(times)));
}
