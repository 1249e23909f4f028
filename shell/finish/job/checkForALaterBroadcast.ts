/**
 * The look before any byte of a recording goes. What ve-zevoda receives last becomes the meeting's
 * recording: a copy sent after a later broadcast of the same meeting would take that one's place.
 */
import { MADE_BY_A_BROADCAST } from '../../recordings/recordingNotes.ts';
import { isBroadcasting, meetingNamed } from '../../../protocol/controlRow.ts';
import { isStillOf, readSendingNotes, type HoldsAnswered } from '../notes/sendingNotes.ts';
import {
  isTooSoonToHoldFor,
  ranForMilliseconds,
  showsALaterBroadcast,
  showsARecordingItCannotDate,
  type RecordingFacts,
} from '../rules/dueRule.ts';
import type { RecordingToSend } from '../sending/recordingSender.ts';
import type { WowzaRecording } from '../vorbels/wowzaRecording.ts';
import { tokenToAskWith } from './signedIn.ts';
import { factsOf, held, laterOneOnThisDeviceSince } from './decisionStep.ts';
import {
  sayOnce,
  waits,
  type RecordingInHand,
  type RecordingLeft,
  type RunContext,
} from './runContext.ts';
import { rowOf } from './stopStep.ts';

const TOO_SOON_TO_HOLD_OR_SEND =
  'vorbels shows a recording for the meeting that did not come from Wowza, less than ten minutes ' +
  "after the stop: it may be the one the meeting had before, with Wowza's of this broadcast still " +
  'to take its place. Nothing is sent and nothing is held: looking again later';
const WAITS_WHILE_THE_MEETING_MAY_BE_ON_AIR =
  'vorbels shows the meeting chosen for it prepared, being broadcast, or as the last one broadcast, ' +
  'whose recording may still be on its way: nothing is sent until it does not';

/** What the look turns on, read afresh for it. */
type Look = {
  readonly facts: RecordingFacts;
  /** A hold that a person has answered holds again only for something newer than the answer. */
  readonly holdsAnswered: HoldsAnswered;
  /** What vorbels shows of the meeting. */
  readonly shown: WowzaRecording;
  readonly isItsOwn: () => Promise<boolean | RecordingLeft>;
};

/**
 * Null when the send may go on. `isItsOwn` asks whether what vorbels shows may be this very recording,
 * as ve-zevoda has had every byte of it; what ve-zevoda answers can also settle how it is left.
 */
export async function checkForALaterBroadcast(
  run: RunContext,
  recording: RecordingInHand,
  { council, meetingId, chosen }: RecordingToSend,
  isItsOwn: () => Promise<boolean | RecordingLeft>,
): Promise<RecordingLeft | null> {
  const { folder, notes } = recording;
  const facts = await factsOf(run, recording);
  const { holdsAnswered, releasedBy } = await readSendingNotes(folder);
  const laterBroadcastAnsweredAt = holdsAnswered.laterBroadcast;
  const laterOneIsHere =
    laterBroadcastAnsweredAt === undefined
      ? facts.laterRecordingOnThisDevice
      : await laterOneOnThisDeviceSince(run, folder, laterBroadcastAnsweredAt);
  if (laterOneIsHere) return held(run, recording, 'laterBroadcast');

  const isABroadcasts = notes.made === MADE_BY_A_BROADCAST;
  if (!isABroadcasts) {
    const left = await waitsWhileItsMeetingMayBeOnAir(run, recording, council, meetingId);
    if (left !== null) return left;
  }
  const shown = run.vorbelsDidNotAnswer
    ? null
    : await run.vorbels.recordingOf(council, meetingId, run.parts.clock(), tokenToAskWith(run));
  if (!shown?.vorbelsAnswered) {
    const saying =
      'vorbels did not say whether the meeting has been broadcast again: nothing is sent until it has';
    return waits(run, recording, 'ondraval', saying);
  }
  // One chosen while vorbels was asked is not held for what another meeting has.
  if (!isStillOf(await readSendingNotes(folder), chosen)) return 'toComeBackTo';
  // The one place where vorbels's time is set against this computer's: an answer has no other.
  const answeredAt = laterBroadcastAnsweredAt ?? releasedBy?.atClock ?? Infinity;
  if (shown.shown && shown.beganAtMs > answeredAt) return held(run, recording, 'laterBroadcast');

  const look = { facts, holdsAnswered, shown, isItsOwn };
  return isABroadcasts
    ? checkABroadcasts(run, recording, look)
    : checkOneThatNoBroadcastMade(run, recording, look);
}

async function checkABroadcasts(
  run: RunContext,
  recording: RecordingInHand,
  look: Look,
): Promise<RecordingLeft | null> {
  const { facts, holdsAnswered, shown } = look;
  const isLater = showsALaterBroadcast(shown, facts.startedAtMs, ranForMilliseconds(facts));
  if (isLater && holdsAnswered.laterBroadcast === undefined) {
    return held(run, recording, 'laterBroadcast');
  }
  if (!showsARecordingItCannotDate(shown)) return null;
  if (holdsAnswered.recordingAtVorbelsNotDated !== undefined) return null;
  const isItsOwn = await look.isItsOwn();
  if (isItsOwn !== false) return isItsOwn === true ? null : isItsOwn;
  if (!isTooSoonToHoldFor(shown, facts.vorbelsHadTheStopAtClock)) {
    return held(run, recording, 'recordingAtVorbelsNotDated');
  }
  sayOnce(run, recording, 'too soon to hold or send', TOO_SOON_TO_HOLD_OR_SEND);
  return waits(run, recording, 'ondraval');
}

async function checkOneThatNoBroadcastMade(
  run: RunContext,
  recording: RecordingInHand,
  { shown, holdsAnswered, isItsOwn: ask }: Look,
): Promise<RecordingLeft | null> {
  if (!shown.shown || holdsAnswered.meetingHasARecording !== undefined) return null;
  const isItsOwn = await ask();
  if (isItsOwn !== false) return isItsOwn === true ? null : isItsOwn;
  return held(run, recording, 'meetingHasARecording');
}

async function waitsWhileItsMeetingMayBeOnAir(
  run: RunContext,
  recording: RecordingInHand,
  council: string,
  meetingId: number,
): Promise<RecordingLeft | null> {
  const row = await rowOf(council, run);
  if (row === null) {
    const saying = 'vorbels did not say what the council is broadcasting: trying later';
    return waits(run, recording, 'ondraval', saying);
  }
  const mayBeOnAir =
    row.eventId === meetingId ||
    (isBroadcasting(row) && meetingNamed(row) === meetingId) ||
    row.lastBroadcastEventId === meetingId;
  return mayBeOnAir
    ? waits(run, recording, 'ondraval', WAITS_WHILE_THE_MEETING_MAY_BE_ON_AIR)
    : null;
}
