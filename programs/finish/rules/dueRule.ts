/**
 * What becomes of a recording once its meeting is over. The archive keeps Wowza's recording of
 * every broadcast, and this computer's copy is needed only where that one may be incomplete: after
 * any trouble that the computer saw, or cannot rule out.
 *
 * Times ending in AtClock are by this computer's clock, `startedAtMs` and `beganAtMs` by vorbels's.
 * The two may differ, so they are compared only where hours matter. 0 stands for no time.
 */
import {
  MADE_BY_A_BROADCAST,
  MADE_BY_AN_IMPORT,
  RATES_A_RECORDING_CAN_HOLD,
  type ComputerEvidence,
} from '../../recordings/recordingNotes.ts';
import type { RecordingMade } from '../../../protocol/finishProtocol.ts';
import { millisecondsOf } from '../joining/joinPlan.ts';
import type { WowzaRecording } from '../vorbels/wowzaRecording.ts';
import type { ComputersHeldWord, DueReason } from './dueWords.ts';

export type RecordingFacts = {
  /** True when it is over only because nobody came back to its meeting. */
  readonly abandoned: boolean;
  readonly parts: number;
  /** Unconfirmed parts at the end, which the joined file does not hold. */
  readonly partsLeftOut: number;
  readonly partsLeftOutSentToWowza: number;
  /** Parts that Wowza got live, and whose files are no longer there. */
  readonly partsGone: number;
  /** Wowza got some sound live that the disk did not take. */
  readonly isMarkedThatSoundIsMissing: boolean;
  /** Null when no one run of the capture held the meeting from going live to Stop. */
  readonly evidence: ComputerEvidence | null;
  readonly sampleRate: number;
  readonly startedAtMs: number;
  /** Another than the first start once a pause is over. */
  readonly lastStartedAtMs: number;
  readonly firstPartBeganAtClock: number;
  /** When the last of the joined sound was recorded. */
  readonly lastSoundAtClock: number;
  readonly laterRecordingOnThisDevice: boolean;
  readonly stopPressedAtClock: number;
  readonly vorbelsHadTheStopAtClock: number;
  /** Null while vorbels has not been asked. */
  readonly recording: WowzaRecording | null;
  readonly nowClock: number;
  readonly made: RecordingMade;
};

export type DueVerdict =
  /** This computer's copy is not needed. */
  | { readonly kind: 'clean' }
  | { readonly kind: 'due'; readonly reasons: readonly DueReason[] }
  | { readonly kind: 'held'; readonly heldBecause: ComputersHeldWord }
  | { readonly kind: 'notYet' };

const VORBELS_HAS_THE_STOP_WITHIN_MILLISECONDS = 60_000;
/** Wowza's recording can take most of a minute after the stop to appear at vorbels. */
const RECORDING_ASKED_FOR_AFTER_MILLISECONDS = 60_000;
const RECORDING_BEGINS_WITHIN_MILLISECONDS = 5000;
const RECORDING_WAITED_FOR_MILLISECONDS = 600_000;
const NO_BROADCAST_LASTS_MILLISECONDS = 12 * 60 * 60 * 1000;
/**
 * The live time and the frames are counted by different clocks, which drift seconds apart over a long
 * meeting: one part in a hundred of the live time is allowed on top.
 */
const COPY_SHORT_BY_MORE_THAN_MILLISECONDS = 5000;
const CLOCKS_MAY_DIFFER_BY_ONE_PART_IN = 100;

/** While vorbels does not answer nothing is decided, however long ago the stop was. */
export function decide(facts: RecordingFacts): DueVerdict {
  const heldHere = heldByThisComputerAlone(facts);
  if (heldHere !== null) return heldFor(heldHere);
  if (facts.made !== MADE_BY_A_BROADCAST) {
    return dueFor([facts.made === MADE_BY_AN_IMPORT ? 'sentByHand' : 'recordedWithoutOndraval']);
  }

  const { nowClock, startedAtMs, vorbelsHadTheStopAtClock } = facts;
  const isTooSoon = isTooSoonToHoldFor(facts.recording, vorbelsHadTheStopAtClock);
  const recording = isTooSoon ? null : facts.recording;
  if (showsALaterBroadcast(recording, startedAtMs, ranForMilliseconds(facts))) {
    return heldFor('laterBroadcast');
  }
  if (showsARecordingItCannotDate(recording)) return heldFor('recordingAtVorbelsNotDated');

  const reasons = whatTheComputerKnows(facts);
  const dueForTheseOr = (reason: DueReason) => dueFor(reasons.length > 0 ? reasons : [reason]);
  if (!wowzasRecordingCounts(facts, reasons)) return dueFor(reasons);
  if (nowClock < vorbelsHadTheStopAtClock) return dueForTheseOr('clockSetBack');
  const isAnswered =
    recording?.vorbelsAnswered === true &&
    recordingMayBeAskedFor(vorbelsHadTheStopAtClock, recording.askedAtClock);
  if (!isAnswered) return { kind: 'notYet' };
  if (showsThisBroadcast(recording, startedAtMs)) {
    return reasons.length === 0 ? { kind: 'clean' } : heldFor('partsLeftOutWowzaHasIt');
  }
  if (nowClock - vorbelsHadTheStopAtClock < RECORDING_WAITED_FOR_MILLISECONDS) {
    return { kind: 'notYet' };
  }
  return dueForTheseOr(recording.shown ? 'recordingBeganElsewhere' : 'noRecordingAtVorbels');
}

/** Whether vorbels is to be asked for the meeting's recording before the decision. */
export function turnsOnTheRecording(facts: RecordingFacts): boolean {
  return (
    facts.made === MADE_BY_A_BROADCAST &&
    heldByThisComputerAlone(facts) === null &&
    wowzasRecordingCounts(facts, whatTheComputerKnows(facts)) &&
    facts.nowClock >= facts.vorbelsHadTheStopAtClock
  );
}

export function recordingMayBeAskedFor(vorbelsHadTheStopAtClock: number, atClock: number): boolean {
  return atClock - vorbelsHadTheStopAtClock >= RECORDING_ASKED_FOR_AFTER_MILLISECONDS;
}

export function showsThisBroadcast(recording: WowzaRecording, startedAtMs: number): boolean {
  const { shown, beganAtMs, devicesCopy } = recording;
  const apart = Math.abs(beganAtMs - startedAtMs);
  return shown && beganAtMs > 0 && !devicesCopy && apart <= RECORDING_BEGINS_WITHIN_MILLISECONDS;
}

/**
 * Whether Wowza's recording of a broadcast may still come. `seenOverAtClock` is when the broadcast
 * was first seen to be over.
 */
export function wowzasMayStillCome(
  recording: WowzaRecording,
  startedAtMs: number,
  seenOverAtClock: number,
  nowClock: number,
): boolean {
  if (showsThisBroadcast(recording, startedAtMs)) return false;
  if (startedAtMs > 0 && nowClock - startedAtMs >= NO_BROADCAST_LASTS_MILLISECONDS) return false;
  return nowClock - seenOverAtClock < RECORDING_WAITED_FOR_MILLISECONDS;
}

/** Whether the recording began so long before that no broadcast could have lasted until then. */
export function beganLongBefore({ beganAtMs }: WowzaRecording, startedAtMs: number): boolean {
  return beganAtMs > 0 && startedAtMs - beganAtMs >= NO_BROADCAST_LASTS_MILLISECONDS;
}

/** `ranFor` is how long this recording's broadcast ran, or negative when nobody knows. */
export function showsALaterBroadcast(
  recording: WowzaRecording | null,
  startedAtMs: number,
  ranFor: number,
): boolean {
  if (!recording?.shown || recording.beganAtMs <= 0 || startedAtMs <= 0 || ranFor < 0) return false;
  return recording.beganAtMs > startedAtMs + ranFor + RECORDING_BEGINS_WITHIN_MILLISECONDS;
}

/**
 * vorbels gives a date for each of Wowza's own recordings. One without a date came from a device,
 * and may be of a later broadcast.
 */
export function showsARecordingItCannotDate(recording: WowzaRecording | null): boolean {
  return recording?.vorbelsAnswered === true && recording.shown && recording.beganAtMs <= 0;
}

/**
 * Soon after the stop, the recording shown may be one that the meeting had before, and Wowza's of
 * this broadcast may still take its place.
 */
export function isTooSoonToHoldFor(
  recording: WowzaRecording | null,
  vorbelsHadTheStopAtClock: number,
): boolean {
  return (
    recording !== null &&
    showsARecordingItCannotDate(recording) &&
    wasAskedSoonAfterTheStop(recording, vorbelsHadTheStopAtClock)
  );
}

export function wasAskedSoonAfterTheStop(
  { askedAtClock }: WowzaRecording,
  vorbelsHadTheStopAtClock: number,
): boolean {
  const askedAfter = askedAtClock - vorbelsHadTheStopAtClock;
  const isSoon = askedAfter >= 0 && askedAfter < RECORDING_WAITED_FOR_MILLISECONDS;
  return vorbelsHadTheStopAtClock > 0 && isSoon;
}

/**
 * As it appears, Wowza's recording takes the place of whatever the meeting has by then. Of a meeting
 * that vorbels began again after a pause there are two, and the second comes after the stop.
 */
export function wouldBeReplacedByWowzas(
  recording: WowzaRecording,
  { evidence, startedAtMs, lastStartedAtMs, vorbelsHadTheStopAtClock }: RecordingFacts,
): boolean {
  const mayHaveBegunAgain = (evidence?.timesVorbelsDroppedTheMeeting ?? 0) > 0;
  return (
    !showsThisBroadcast(recording, mayHaveBegunAgain ? lastStartedAtMs : startedAtMs) &&
    wasAskedSoonAfterTheStop(recording, vorbelsHadTheStopAtClock)
  );
}

/** How long the broadcast ran; -1 when nobody knows. */
export function ranForMilliseconds(facts: RecordingFacts): number {
  const { evidence, firstPartBeganAtClock, lastSoundAtClock } = facts;
  if (evidence !== null) return evidence.liveMilliseconds;
  const isKnown = firstPartBeganAtClock > 0 && lastSoundAtClock >= firstPartBeganAtClock;
  return isKnown ? lastSoundAtClock - firstPartBeganAtClock : -1;
}

/** Why Wowza's recording of the meeting may be incomplete. */
function whatTheComputerKnows(facts: RecordingFacts): DueReason[] {
  const { evidence, stopPressedAtClock, vorbelsHadTheStopAtClock } = facts;
  const stopTook = vorbelsHadTheStopAtClock - stopPressedAtClock;
  const stopIsTimed = stopPressedAtClock > 0 && vorbelsHadTheStopAtClock > 0 && stopTook >= 0;
  const found: [DueReason, boolean][] = [
    ['abandoned', facts.abandoned],
    ['partsLeftOut', facts.partsLeftOut > 0],
    ['notOnePart', facts.parts !== 1],
    ...(evidence === null ? [notSeenWhole] : whatTheCaptureSaw(evidence)),
    ['stopNotTimed', !stopIsTimed],
    ['stopReachedVorbelsLate', stopIsTimed && stopTook > VORBELS_HAS_THE_STOP_WITHIN_MILLISECONDS],
    ['startNotKnown', facts.startedAtMs <= 0],
  ];
  return found.filter(([, isSo]) => isSo).map(([reason]) => reason);
}

const notSeenWhole: [DueReason, boolean] = ['notSeenWhole', true];

function whatTheCaptureSaw(evidence: ComputerEvidence): [DueReason, boolean][] {
  return [
    ['connectionReplaced', evidence.linkLossesWhileLive !== 0],
    ['framesNotSent', evidence.framesNotSentWhileLive !== 0],
    ['vorbelsDroppedTheMeeting', evidence.timesVorbelsDroppedTheMeeting !== 0],
    ['neverOnAir', !evidence.wentOnAir],
    ['notReachingAfterOnAir', evidence.timesNotReachingAfterOnAir !== 0],
    ['stopNotAnsweredByWowza', !evidence.wowzaAnsweredTheStop],
  ];
}

/** Whether this computer's copy lacks some of the meeting, and so is worse than Wowza's. */
function computersCopyIsShort(facts: RecordingFacts): boolean {
  const { evidence, sampleRate } = facts;
  // However much Wowza lost, it may have been other sound, or the silence of a pause.
  const lostSomething = facts.partsGone > 0 || facts.isMarkedThatSoundIsMissing;
  if (lostSomething || evidence?.partFailed) return true;
  if (evidence === null) return false;
  if (!RATES_A_RECORDING_CAN_HOLD.includes(sampleRate)) return false;
  const { liveMilliseconds, framesRecorded } = evidence;
  const allowed =
    COPY_SHORT_BY_MORE_THAN_MILLISECONDS +
    Math.trunc(liveMilliseconds / CLOCKS_MAY_DIFFER_BY_ONE_PART_IN);
  return liveMilliseconds - millisecondsOf(framesRecorded, sampleRate) > allowed;
}

function heldByThisComputerAlone(facts: RecordingFacts): ComputersHeldWord | null {
  if (computersCopyIsShort(facts)) return 'copyShort';
  return facts.laterRecordingOnThisDevice ? 'laterBroadcast' : null;
}

/**
 * Whether Wowza's recording matters for the decision. When something is known against a meeting it
 * does not, unless parts that went to Wowza live are left out here: Wowza's recording may then be
 * the longer one.
 */
function wowzasRecordingCounts(facts: RecordingFacts, reasons: readonly DueReason[]): boolean {
  const mayBeTheLonger = facts.partsLeftOutSentToWowza > 0 && facts.startedAtMs > 0;
  return reasons.length === 0 || mayBeTheLonger;
}

function dueFor(reasons: readonly DueReason[]): DueVerdict {
  return { kind: 'due', reasons };
}

function heldFor(heldBecause: ComputersHeldWord): DueVerdict {
  return { kind: 'held', heldBecause };
}
