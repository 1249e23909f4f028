/**
 * The last look before any byte of a recording is sent. What ve-zevoda receives last becomes the
 * meeting's recording: a copy sent after a later broadcast of the same meeting would take that
 * one's place, and one sent after people have cut the recording would bring back what they cut out.
 */
import {
  MADE_BY_A_BROADCAST,
  readNotes,
  START_NOT_KNOWN,
} from '../../recordings/recordingNotes.ts';
import { everyRecordingIn, recordingsFolder } from '../../recordings/recordingsFolder.ts';
import { isLiveFor, type ControlRow } from '../../../protocol/controlRow.ts';
import { isStillOf, readSendingNotes, type SendingNotes } from '../notes/sendingNotes.ts';
import { wasRecordedAgainSince } from '../recordings/recordedAgain.ts';
import type { RecordingInHand } from '../recordings/recordingAsItStands.ts';
import {
  beganLongBefore,
  ranForMilliseconds,
  showsALaterBroadcast,
  showsARecordingItCannotDate,
  showsThisBroadcast,
  wasAskedSoonAfterTheStop,
  wouldBeReplacedByWowzas,
  wowzasMayStillCome,
  type RecordingFacts,
} from '../rules/dueRule.ts';
import type { RecordingToSend } from '../sending/recordingSender.ts';
import type { WowzaRecording } from '../vorbels/wowzaRecording.ts';
import { tokenToAskWith } from './signedIn.ts';
import { factsOf, held } from './decisionStep.ts';
import { say, sayOnce, waits, type RecordingLeft, type RunContext } from './runContext.ts';
import { rowOf } from './stopStep.ts';

const TOO_SOON_TO_HOLD_OR_SEND =
  'vorbels shows a recording for the meeting that did not come from Wowza, less than ten minutes ' +
  "after the stop: it may be the one the meeting had before, with Wowza's of this broadcast still " +
  'to take its place. Nothing is sent and nothing is held: looking again later';
const TOO_SOON_AFTER_AN_EARLIER_BROADCAST =
  "vorbels still shows Wowza's recording of an earlier broadcast of the meeting, less than ten minutes " +
  'after the stop of this one: nothing is sent in its place and nothing is held: looking again later';
const TOO_SOON_TO_ARRIVE =
  "vorbels does not show Wowza's recording of this broadcast yet, which would take the place of this " +
  'one if it came later: the last bytes wait for it, for ten minutes after the stop at most';
const WAITS_WHILE_THE_MEETING_MAY_BE_ON_AIR =
  'vorbels shows the meeting chosen for it prepared, being broadcast, or as the last one broadcast, ' +
  'whose recording may still be on its way: nothing is sent until it does not';

/** What the look depends on, read afresh for it. */
type Look = {
  readonly facts: RecordingFacts;
  /**
   * The recording's notes. A hold that a person has answered holds again only for something newer
   * than the answer.
   */
  readonly kept: SendingNotes;
  /** What vorbels shows of the meeting. */
  readonly shown: WowzaRecording;
  readonly askVeZevoda: () => Promise<RecordingLeft | null>;
};

/**
 * Null when the send may go on. `askVeZevoda` asks whether the recording has arrived already, as
 * then what vorbels shows may be that very one, and gives how it is left. It gives null when bytes
 * have to go.
 */
export async function lookBeforeASend(
  run: RunContext,
  recording: RecordingInHand,
  { council, meetingId, chosen }: RecordingToSend,
  askVeZevoda: () => Promise<RecordingLeft | null>,
): Promise<RecordingLeft | null> {
  const { folder, notes } = recording;
  const facts = await factsOf(run, recording);
  const { holdsAnswered, releasedBy } = await readSendingNotes(folder);
  const laterBroadcastAnsweredAt = holdsAnswered.laterBroadcast;
  const laterOneIsHere =
    laterBroadcastAnsweredAt === undefined
      ? facts.laterRecordingOnThisDevice
      : await wasRecordedAgainSince(run.parts.runFolder, recording, laterBroadcastAnsweredAt);
  if (laterOneIsHere) return held(run, recording, 'laterBroadcast');

  const isABroadcasts = notes.made === MADE_BY_A_BROADCAST;
  const row = isABroadcasts ? null : await rowOf(council, run);
  if (!isABroadcasts && row === null) {
    const saying = 'vorbels did not say what the council is broadcasting: trying later';
    return waits(run, recording, 'ondraval', saying);
  }
  if (row !== null && mayBeOnAir(row, meetingId)) {
    return waits(run, recording, 'ondraval', WAITS_WHILE_THE_MEETING_MAY_BE_ON_AIR);
  }
  const shown = run.vorbelsDidNotAnswer
    ? null
    : await run.vorbels.recordingOf(council, meetingId, run.parts.clock(), tokenToAskWith(run));
  if (!shown?.vorbelsAnswered) {
    const saying =
      'vorbels did not say whether the meeting has been broadcast again: nothing is sent until it has';
    return waits(run, recording, 'ondraval', saying);
  }
  if (row?.lastMeetingId === meetingId && wowzasIsOnItsWay(run, council, row, shown)) {
    return waits(run, recording, 'ondraval', WAITS_WHILE_THE_MEETING_MAY_BE_ON_AIR);
  }
  const kept = await readSendingNotes(folder);
  // If a person chose another meeting while vorbels was asked, the answer is not about the
  // recording any more.
  if (!isStillOf(kept, chosen)) return 'toComeBackTo';
  // Only here is vorbels's time compared with this computer's: a person's answer has no other.
  const answeredAt = laterBroadcastAnsweredAt ?? releasedBy?.atClock ?? Infinity;
  if (shown.shown && shown.beganAtMs > answeredAt) return held(run, recording, 'laterBroadcast');

  const look = { facts, kept, shown, askVeZevoda };
  const left = await (isABroadcasts
    ? checkABroadcasts(run, recording, look)
    : checkOneThatNoBroadcastMade(run, recording, look));
  if (left !== null) return left;
  if (shown.shown) {
    const versions = await run.vorbels.versionsByPeople(council, meetingId, tokenToAskWith(run));
    const leftByCuts = await checkWhatPeopleHaveCut(run, recording, look, versions);
    if (leftByCuts !== null) return leftByCuts;
  }
  const wowzaGotSound = notes.parts.some(({ sentToWowza }) => sentToWowza);
  // Once the send is under way, it is looked at again only before its last bytes.
  const isBeforeTheLastBytes = run.parts.sendingNow.isGoing(recording.id);
  const isTooSoon = wowzaGotSound && isBeforeTheLastBytes && wouldBeReplacedByWowzas(shown, facts);
  if (!isTooSoon) return null;
  // Nobody is told of a wait for Ondraval, which would read like trouble.
  sayOnce(run, recording, 'too soon to arrive', TOO_SOON_TO_ARRIVE);
  return 'toComeBackTo';
}

async function checkABroadcasts(
  run: RunContext,
  recording: RecordingInHand,
  look: Look,
): Promise<RecordingLeft | null> {
  const { facts, kept, shown, askVeZevoda } = look;
  const { holdsAnswered, hasArrivedWhole } = kept;
  const isLater = showsALaterBroadcast(shown, facts.startedAtMs, ranForMilliseconds(facts));
  if (isLater && holdsAnswered.laterBroadcast === undefined) {
    return held(run, recording, 'laterBroadcast');
  }
  const isEarlier = await showsAnEarlierBroadcast(run, recording, shown);
  if (!isEarlier && !showsARecordingItCannotDate(shown)) return null;
  const because = isEarlier ? 'meetingHasARecording' : 'recordingAtVorbelsNotDated';
  if (holdsAnswered[because] !== undefined) return null;
  if (hasArrivedWhole) return null;
  const left = await askVeZevoda();
  if (left !== null) return left;
  if (!wasAskedSoonAfterTheStop(shown, facts.vorbelsHadTheStopAtClock)) {
    return held(run, recording, because);
  }
  const saying = isEarlier ? TOO_SOON_AFTER_AN_EARLIER_BROADCAST : TOO_SOON_TO_HOLD_OR_SEND;
  sayOnce(run, recording, 'too soon to hold or send', saying);
  return waits(run, recording, 'ondraval');
}

/**
 * Whether the meeting still has the recording of an earlier broadcast: a device's copy, or Wowza's of
 * another day or of a broadcast from this computer. A broadcast of seconds can be over before vorbels
 * has said when it started.
 */
async function showsAnEarlierBroadcast(
  { parts }: RunContext,
  { notes: { council, startedAtMs } }: RecordingInHand,
  shown: WowzaRecording,
): Promise<boolean> {
  const mayBeEarlier = startedAtMs === START_NOT_KNOWN || shown.beganAtMs < startedAtMs;
  if (!shown.shown || shown.beganAtMs <= 0 || !mayBeEarlier) return false;
  if (showsThisBroadcast(shown, startedAtMs)) return false;
  if (shown.devicesCopy || beganLongBefore(shown, startedAtMs)) return true;
  for (const folder of await everyRecordingIn(recordingsFolder(parts.runFolder))) {
    const notes = await readNotes(folder);
    if (notes?.council === council && showsThisBroadcast(shown, notes.startedAtMs)) return true;
  }
  return false;
}

async function checkOneThatNoBroadcastMade(
  run: RunContext,
  recording: RecordingInHand,
  look: Look,
): Promise<RecordingLeft | null> {
  const { holdsAnswered, hasArrivedWhole } = look.kept;
  if (!look.shown.shown || holdsAnswered.meetingHasARecording !== undefined) return null;
  return hasArrivedWhole ? null : heldForTheMeetingsRecording(run, recording, look);
}

async function checkWhatPeopleHaveCut(
  run: RunContext,
  recording: RecordingInHand,
  look: Look,
  versions: readonly number[] | null,
): Promise<RecordingLeft | null> {
  if (versions === null) {
    const saying =
      "vorbels did not say whether people have cut the meeting's recording: nothing is sent until it has";
    return waits(run, recording, 'ondraval', saying);
  }
  const answeredAt = look.kept.holdsAnswered.meetingHasARecording ?? -Infinity;
  if (versions.every((madeAtMs) => madeAtMs <= answeredAt)) return null;
  say(run, recording, "people have cut the meeting's recording, and this one is whole");
  return heldForTheMeetingsRecording(run, recording, look);
}

async function heldForTheMeetingsRecording(
  run: RunContext,
  recording: RecordingInHand,
  { askVeZevoda }: Look,
): Promise<RecordingLeft> {
  return (await askVeZevoda()) ?? held(run, recording, 'meetingHasARecording');
}

function mayBeOnAir(row: ControlRow, meetingId: number): boolean {
  return row.meetingId === meetingId || isLiveFor(row, meetingId);
}

/**
 * Whether Wowza's recording of the council's last broadcast may still come. The row alone doesn't
 * say, as it names that broadcast until the next one, weeks later.
 */
function wowzasIsOnItsWay(
  { parts }: RunContext,
  council: string,
  { startedAtMs }: ControlRow,
  shown: WowzaRecording,
): boolean {
  const broadcast = `${council} ${startedAtMs}`;
  const now = parts.clock();
  // The clock may have been set back since the broadcast was first seen over.
  const seenOverAtClock = Math.min(parts.seenOverAtClock.get(broadcast) ?? now, now);
  parts.seenOverAtClock.set(broadcast, seenOverAtClock);
  return wowzasMayStillCome(shown, startedAtMs ?? START_NOT_KNOWN, seenOverAtClock, now);
}
