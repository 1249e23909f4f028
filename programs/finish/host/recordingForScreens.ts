/** One recording on this computer as the screens are told of it. */
import { MADE_BY_AN_IMPORT, type NotesOfARecording } from '../../recordings/recordingNotes.ts';
import {
  lastRecordedAt,
  lastSoundAt,
  whenThePartsWereWritten,
  writtenAt,
} from '../../recordings/recordingTimes.ts';
import { HELD_WORDS, type Recording } from '../../../protocol/finishProtocol.ts';
import { isOneOf } from '../../../tools/records.ts';
import { SAMPLES_IN_A_FRAME } from '../../shared/sound/soundFormat.ts';
import { isDue, isReleased, isSent, isSetAside, type SendingNotes } from '../notes/sendingNotes.ts';
import { whatItIsOf } from '../notes/whatItIsOf.ts';
import { asItStands, type RecordingInHand } from '../recordings/recordingAsItStands.ts';
import { sendingAsTheScreensAreTold, SENT_LINE_KEPT_FOR_MILLISECONDS } from './sendingAsTold.ts';

/** What no file of the recording can say. */
export type FactsOfTheMoment = {
  readonly joining: boolean;
  /** It failed, or wants disk space, and is not to be tried again for now. */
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

/**
 * Reads the folder after the facts were taken: a send or a join that ends in between is then shown
 * as still going or as done, never as not begun. Fails for a folder that can't be looked in.
 */
export async function recordingForScreens(
  found: RecordingInHand,
  facts: FactsOfTheMoment,
): Promise<Recording> {
  const recording = await asItStands(found);
  const { id, folder, notes, isOver: over, sending: kept } = recording;
  const { council, meetingId, meetingTitle } = whatItIsOf(notes, kept);
  const { sending, waitingFor, sentBytes, totalBytes } = sendingAsTheScreensAreTold(
    recording,
    facts,
  );
  // A part that can't be looked at is left out, unlike in the rules that decide by these times: the
  // rest is still to be shown.
  const written = await whenThePartsWereWritten(folder, notes, (path) =>
    writtenAt(path).catch(() => null),
  );
  const joined = recording.joinedBytes !== null;
  const isHeld = sending === 'held';
  const { sentAtClock, joinedSilentFrames } = kept;
  return {
    id,
    council,
    meetingId,
    meetingTitle,
    over,
    joined,
    joining: facts.joining,
    joinFailed: facts.joinFailed || recording.joinFailedForGood,
    lastSoundAt: lastSoundAt(notes, written),
    lastRecordedAt: lastRecordedAt(written),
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
