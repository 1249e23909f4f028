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
  /** Wowza got some sound live that this computer did not keep. */
  readonly lacksSoundThatWowzaGot: boolean;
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

/** Its start is by vorbels's clock. */
export type Broadcast = { readonly startedAtMs: number; readonly overAtClock: number };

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
export const RECORDING_WAITED_FOR_MILLISECONDS = 600_000;
const HALF_A_DAY_MILLISECONDS = 12 * 60 * 60 * 1000;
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

  const { nowClock, startedAtMs, vorbelsHadTheStopAtClock, recording: shown } = facts;
  const broadcast = { startedAtMs, overAtClock: vorbelsHadTheStopAtClock };
  // Soon after the stop, one without a date may be what the meeting had before, with Wowza's to come.
  const mayStillCome = shown !== null && wowzasMayStillCome(shown, broadcast);
  const recording = mayStillCome && showsARecordingItCannotDate(shown) ? null : shown;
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
 * Whether Wowza's recording of a broadcast may still come. As it appears, it takes the place of
 * whatever the meeting has by then.
 */
export function wowzasMayStillCome(
  shown: WowzaRecording,
  { startedAtMs, overAtClock }: Broadcast,
): boolean {
  const overFor = shown.askedAtClock - overAtClock;
  const isSoon = overFor >= 0 && overFor < RECORDING_WAITED_FOR_MILLISECONDS;
  return overAtClock > 0 && isSoon && !showsThisBroadcast(shown, startedAtMs);
}

/** No broadcast lasts for that long. */
export function isHalfADayBefore(oneMs: number, anotherMs: number): boolean {
  return oneMs > 0 && anotherMs - oneMs >= HALF_A_DAY_MILLISECONDS;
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
  if (facts.lacksSoundThatWowzaGot || evidence?.partFailed) return true;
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
