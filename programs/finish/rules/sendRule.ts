/**
 * Whether a recording that is due may be sent now. What ve-zevoda receives last becomes the meeting's
 * recording. So a copy sent after a later broadcast of the meeting would take that one's place, one
 * sent after people have cut the recording would bring back what they cut out, and one sent before
 * Wowza's has come would be replaced by it.
 */
import { MADE_BY_A_BROADCAST, START_NOT_KNOWN } from '../../recordings/recordingNotes.ts';
import type { SendingNotes } from '../notes/sendingNotes.ts';
import type { WowzaRecording } from '../vorbels/wowzaRecording.ts';
import {
  isHalfADayBefore,
  ranForMilliseconds,
  showsALaterBroadcast,
  showsARecordingItCannotDate,
  showsThisBroadcast,
  wowzasMayStillCome,
  type Broadcast,
  type RecordingFacts,
} from './dueRule.ts';
import type { ComputersHeldWord } from './dueWords.ts';

export type SendFacts = {
  readonly its: RecordingFacts;
  readonly kept: SendingNotes;
  /** When the council's broadcasts started that this computer has recordings of. */
  readonly startsOfBroadcastsHere: readonly number[];
  readonly wowzaGotSound: boolean;
  /** With the bytes that are to go now, the recording arrives. */
  readonly isForTheLastBytes: boolean;
  /** What vorbels shows of the meeting. */
  readonly shown: WowzaRecording;
  /** When people made each version of it. Null when vorbels does not say. */
  readonly versionsMadeAtMs: readonly number[] | null;
  /**
   * Whether the meeting chosen for a recording that no broadcast made is prepared or on air. Null when
   * vorbels does not say.
   */
  readonly isOnAir: boolean | null;
  /** That meeting's last broadcast, unless Wowza's recording of it must have come long ago. */
  readonly lastBroadcast: Broadcast | null;
};

/** Why a send waits, each with its line for the log. */
export const SEND_WAITS_FOR = {
  theControlRow: 'vorbels did not say what the council is broadcasting: trying later',
  theBroadcast:
    'vorbels shows the meeting chosen for it prepared, being broadcast, or as the last one broadcast, ' +
    'whose recording may still be on its way: nothing is sent until it does not',
  whatTheMeetingHas:
    'vorbels did not say whether the meeting has been broadcast again: nothing is sent until it has',
  recordingAtVorbelsNotDated:
    'vorbels shows a recording for the meeting that did not come from Wowza, less than ten minutes ' +
    "after the stop: it may be the one the meeting had before, with Wowza's of this broadcast still " +
    'to take its place. Nothing is sent and nothing is held: looking again later',
  meetingHasARecording:
    "vorbels still shows Wowza's recording of an earlier broadcast of the meeting, less than ten minutes " +
    'after the stop of this one: nothing is sent in its place and nothing is held: looking again later',
  itsVersions:
    "vorbels did not say whether people have cut the meeting's recording: nothing is sent until it has",
  wowzasRecording:
    "vorbels does not show Wowza's recording of this broadcast yet, which would take the place of this " +
    'one if it came later: the last bytes wait for it, for ten minutes after the stop at most',
} as const;
export type SendWaitsFor = keyof typeof SEND_WAITS_FOR;

export type SendVerdict =
  | { readonly kind: 'send' }
  | { readonly kind: 'wait'; readonly waitsFor: SendWaitsFor }
  | { readonly kind: 'hold'; readonly heldBecause: ComputersHeldWord; readonly isCut?: true };

export function maySendNow(facts: SendFacts): SendVerdict {
  const { its, kept, shown } = facts;
  if (its.laterRecordingOnThisDevice) return holdFor('laterBroadcast');
  if (facts.isOnAir === null) return waitFor('theControlRow');
  if (facts.isOnAir) return waitFor('theBroadcast');
  if (!shown.vorbelsAnswered) return waitFor('whatTheMeetingHas');
  const isABroadcasts = its.made === MADE_BY_A_BROADCAST;
  const broadcast = isABroadcasts ? itsLastBroadcast(its) : facts.lastBroadcast;
  const wowzasMayCome = broadcast !== null && wowzasMayStillCome(shown, broadcast);
  if (wowzasMayCome && !isABroadcasts) return waitFor('theBroadcast');
  if (showsALaterOne(facts)) return holdFor('laterBroadcast');

  const inItsPlace = whatItWouldReplace(facts);
  // What has arrived whole may be the very recording that vorbels shows.
  if (inItsPlace && !kept.hasArrivedWhole && kept.holdsAnswered[inItsPlace] === undefined) {
    return wowzasMayCome ? waitFor(inItsPlace) : holdFor(inItsPlace);
  }
  const versionsMadeAtMs = shown.shown ? facts.versionsMadeAtMs : [];
  if (versionsMadeAtMs === null) return waitFor('itsVersions');
  const answeredAt = kept.holdsAnswered.meetingHasARecording ?? -Infinity;
  if (versionsMadeAtMs.some((madeAtMs) => madeAtMs > answeredAt)) {
    return { ...holdFor('meetingHasARecording'), isCut: true };
  }
  const wouldBeReplaced = wowzasMayCome && facts.wowzaGotSound && facts.isForTheLastBytes;
  return wouldBeReplaced ? waitFor('wowzasRecording') : { kind: 'send' };
}

/**
 * Of a meeting that vorbels began again after a pause Wowza has two recordings, and the second comes
 * after the stop.
 */
function itsLastBroadcast(its: RecordingFacts): Broadcast {
  const beganAgain = (its.evidence?.timesVorbelsDroppedTheMeeting ?? 0) > 0;
  return {
    startedAtMs: beganAgain ? its.lastStartedAtMs : its.startedAtMs,
    overAtClock: its.vorbelsHadTheStopAtClock,
  };
}

/** A person's answer counts until a broadcast that is newer than the answer. */
function showsALaterOne({ its, kept, shown }: SendFacts): boolean {
  const { holdsAnswered, releasedBy } = kept;
  const isAnswered = holdsAnswered.laterBroadcast !== undefined;
  // Only here is vorbels's time compared with this computer's: a person's answer has no other.
  const answeredAt = holdsAnswered.laterBroadcast ?? releasedBy?.atClock ?? Infinity;
  return (
    shown.beganAtMs > answeredAt ||
    (!isAnswered && showsALaterBroadcast(shown, its.startedAtMs, ranForMilliseconds(its)))
  );
}

/** Gives the hold for what the meeting has already. Null for nothing, and for this broadcast's own. */
function whatItWouldReplace(facts: SendFacts) {
  const { its, shown } = facts;
  if (!shown.shown) return null;
  if (its.made !== MADE_BY_A_BROADCAST) return 'meetingHasARecording';
  if (showsARecordingItCannotDate(shown)) return 'recordingAtVorbelsNotDated';
  return showsAnEarlierBroadcast(facts) ? 'meetingHasARecording' : null;
}

/**
 * Whether vorbels shows a device's copy, or Wowza's recording of another day or of a broadcast from
 * this computer. A broadcast of seconds can be over before vorbels has said when it started.
 */
function showsAnEarlierBroadcast({ its, shown, startsOfBroadcastsHere }: SendFacts): boolean {
  const { startedAtMs } = its;
  const mayBeEarlier = startedAtMs === START_NOT_KNOWN || shown.beganAtMs < startedAtMs;
  if (!mayBeEarlier || showsThisBroadcast(shown, startedAtMs)) return false;
  return (
    shown.devicesCopy ||
    isHalfADayBefore(shown.beganAtMs, startedAtMs) ||
    startsOfBroadcastsHere.some((started) => showsThisBroadcast(shown, started))
  );
}

function waitFor(waitsFor: SendWaitsFor): SendVerdict {
  return { kind: 'wait', waitsFor };
}

function holdFor(heldBecause: ComputersHeldWord) {
  return { kind: 'hold' as const, heldBecause };
}
