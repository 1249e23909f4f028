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
  /** The person as whom its bytes go, or NOBODY. */
  readonly goingAs: number;
  /** The capture counts as broadcasting. */
  readonly broadcasting: boolean;
  /** Of it, within the upload request in hand. */
  readonly bytesWritten: number;
  readonly nowClock: number;
  /** Broadcast this meeting, on this device. 0 for never. */
  readonly lastPressedAtClock: number;
};

/** Fails for a folder that cannot be looked in: it is not known then whether its meeting is over. */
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

/** For a day, or until the next broadcast. A clock set back since the send ends nothing. */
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
 * 0 when no part's file is there. Unlike the rules that decide by these times, it lets go of a part
 * that cannot be looked at: the rest of the recording is still to be shown.
 */
async function lastWrittenAt(folder: string, parts: readonly NotedPart[]): Promise<number> {
  const times = parts.map(async ({ file }) => {
    const found = await stat(join(folder, file)).catch(() => null);
    return Math.floor(found?.mtimeMs ?? 0);
  });
  return Math.max(0, ...(await Promise.all(times)));
}
