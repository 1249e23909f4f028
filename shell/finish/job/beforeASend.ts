/**
 * The look before any byte of a recording goes. What ve-zevoda receives last becomes the meeting's
 * recording: a copy sent after a later broadcast of the same meeting would take that one's place.
 */
import { MADE_BY_A_BROADCAST } from '../../recordings/recordingNotes.ts';
import { isBroadcasting, meetingNamed } from '../../../protocol/controlRow.ts';
import { isStillOf, readSendingNotes } from '../notes/sendingNotes.ts';
import {
  isTooSoonToHoldFor,
  ranForMilliseconds,
  showsALaterBroadcast,
  showsARecordingItCannotDate,
} from '../rules/dueRule.ts';
import type { RecordingToSend } from '../sending/recordingSender.ts';
import type { FinishingControlRow } from '../vorbels/finishingAnswers.ts';
import { tokenToAskWith } from './signedIn.ts';
import { factsOf, held, laterOneOnThisDeviceSince } from './theDecision.ts';
import { say, waits, type RecordingInHand, type RecordingLeft, type TheRun } from './theRun.ts';
import { rowOf } from './theStop.ts';

const TOO_SOON_TO_HOLD_OR_SEND =
  'vorbels shows a recording for the meeting that did not come from Wowza, less than ten minutes ' +
  "after the stop: it may be the one the meeting had before, with Wowza's of this broadcast still " +
  'to take its place. Nothing is sent and nothing is held: looking again later';
const WAITS_WHILE_THE_MEETING_MAY_BE_ON_AIR =
  'vorbels shows the meeting chosen for it prepared, being broadcast, or as the last one broadcast, ' +
  'whose recording may still be on its way: nothing is sent until it does not';

/**
 * Null when the send may go on. `itsOwnIsExpectedAtVorbels` asks whether ve-zevoda has every byte of
 * an upload of it already, so that what vorbels shows may be this very recording; null is for no answer.
 */
export async function heldOrWaitingIfTheMeetingMayHaveBeenBroadcastAgain(
  run: TheRun,
  recording: RecordingInHand,
  { council, meetingId, chosen }: RecordingToSend,
  itsOwnIsExpectedAtVorbels: () => Promise<boolean | null>,
): Promise<RecordingLeft | null> {
  const { id, folder, notes } = recording;
  const { clock, remembered } = run.parts;
  const facts = await factsOf(run, recording);
  // A hold that a person has answered holds again only for something newer than the answer.
  const { holdsAnswered, releasedBy } = await readSendingNotes(folder);
  const laterBroadcastAnsweredAt = holdsAnswered.laterBroadcast;
  const laterOneIsHere =
    laterBroadcastAnsweredAt === undefined
      ? facts.laterRecordingOnThisDevice
      : await laterOneOnThisDeviceSince(run, folder, laterBroadcastAnsweredAt);
  if (laterOneIsHere) return held(run, recording, 'laterBroadcast');

  const isABroadcasts = notes.made === MADE_BY_A_BROADCAST;
  if (!isABroadcasts) {
    const row = await rowOf(council, run);
    if (row === null) {
      const saying = 'vorbels did not say what the council is broadcasting: trying later';
      return waits(run, recording, 'ondraval', saying);
    }
    if (mayBeOnAir(meetingId, row)) {
      return waits(run, recording, 'ondraval', WAITS_WHILE_THE_MEETING_MAY_BE_ON_AIR);
    }
  }

  const shown = run.vorbelsDidNotAnswer
    ? null
    : await run.vorbels.recordingOf(council, meetingId, clock(), tokenToAskWith(run));
  if (!shown?.vorbelsAnswered) {
    run.vorbelsDidNotAnswer = true;
    const saying =
      'vorbels did not say whether the meeting has been broadcast again: nothing is sent until it has';
    return waits(run, recording, 'ondraval', saying);
  }
  // One chosen while vorbels was asked is not held for what another meeting has.
  if (!isStillOf(await readSendingNotes(folder), chosen)) return 'toComeBackTo';
  // The one place where vorbels's time is set against this computer's: an answer has no other.
  const answeredAt = laterBroadcastAnsweredAt ?? releasedBy?.atClock ?? Infinity;
  if (shown.shown && shown.beganAtMs > answeredAt) {
    return held(run, recording, 'laterBroadcast');
  }

  const isLater = showsALaterBroadcast(shown, facts.startedAtMs, ranForMilliseconds(facts));
  if (isABroadcasts && isLater && laterBroadcastAnsweredAt === undefined) {
    return held(run, recording, 'laterBroadcast');
  }
  const because = isABroadcasts ? 'recordingAtVorbelsNotDated' : 'meetingHasARecording';
  const takesAPlace = isABroadcasts ? showsARecordingItCannotDate(shown) : shown.shown;
  if (!takesAPlace || holdsAnswered[because] !== undefined) return null;
  const isItsOwn = await itsOwnIsExpectedAtVorbels();
  if (isItsOwn === null) {
    const saying = 've-zevoda did not say how much of it has arrived: trying later';
    return waits(run, recording, 'ondraval', saying);
  }
  if (isItsOwn) return null;
  if (!isABroadcasts || !isTooSoonToHoldFor(shown, facts.vorbelsHadTheStopAtClock)) {
    return held(run, recording, because);
  }
  if (remembered.isTheFirstTime(`too soon to hold or send: ${id}`)) {
    say(run, recording, TOO_SOON_TO_HOLD_OR_SEND);
  }
  return waits(run, recording, 'ondraval');
}

function mayBeOnAir(meetingId: number, row: FinishingControlRow): boolean {
  return (
    row.eventId === meetingId ||
    (isBroadcasting(row) && meetingNamed(row) === meetingId) ||
    row.lastBroadcastEventId === meetingId
  );
}
