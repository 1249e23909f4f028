/**
 * Decides what to do about recordings that were cut short on this device: carry the latest on,
 * treat one as over, ask the officer, or wait for an answer. These are rules alone: the caller
 * carries the decision out.
 */
import type { OverBecause, Recording } from '../../../../protocol/finishProtocol.ts';
import type { DeviceCaptureStatus } from '../../../capture/deviceCapture.ts';
import { isLiveFor, type ControlRow } from '../../../../protocol/controlRow.ts';

/** `recording` is null when it means the one that the capture itself holds. */
export type RecordingsDecision =
  | { do: 'nothing' }
  | { do: 'carryOn'; recording: Recording | null }
  | { do: 'finish'; recording: Recording; because: OverBecause | null }
  | { do: 'ask'; recording: Recording }
  /** `recordAgain`: the device records the room while the question waits. */
  | { do: 'waitForTheAnswer'; recording: Recording | null; recordAgain: boolean };

export type FactsToDecideOn = {
  council: string;
  status: DeviceCaptureStatus;
  /** The oldest first. Null until they have been read while the capture was idle. */
  recordings: readonly Recording[] | null;
  /** Null unless the row was asked for after the recordings were known. */
  row: ControlRow | null;
  /** The time of day, which can be set back. */
  now: number;
  alreadyTried: ReadonlySet<string>;
  stoppedHere: ReadonlySet<string>;
  notFinished: ReadonlySet<string>;
};

const CARRIED_ON_WITHIN_MILLISECONDS = 600_000;
const NOTHING: RecordingsDecision = { do: 'nothing' };

export function decideOnTheRecordings(facts: FactsToDecideOn): RecordingsDecision {
  const { council, status, recordings, stoppedHere, notFinished } = facts;
  if (status.phase === 'resuming') {
    if (status.council !== council) return NOTHING;
    return status.answerWanted === null
      ? { do: 'carryOn', recording: null }
      : { do: 'waitForTheAnswer', recording: null, recordAgain: false };
  }
  if (status.phase !== 'idle' || recordings === null) return NOTHING;

  const considered = recordings.filter(({ id }) => !notFinished.has(id));
  const stopped = considered.find(({ id, over }) => !over && stoppedHere.has(id));
  if (stopped) return { do: 'finish', recording: stopped, because: 'stopPressed' };

  const unfinished = recordings.filter(
    (recording) =>
      recording.council === council && !recording.over && !stoppedHere.has(recording.id),
  );
  const recordedOnly = unfinished.findLast(isRecordedWithoutOndraval);
  if (recordedOnly && !notFinished.has(recordedOnly.id)) {
    return mayCarryOn(recordedOnly, facts)
      ? { do: 'carryOn', recording: recordedOnly }
      : { do: 'finish', recording: recordedOnly, because: 'lostWhileRecordingOnly' };
  }

  const broadcasts = unfinished.filter((recording) => !isRecordedWithoutOndraval(recording));
  const latest = broadcasts.at(-1);
  const onTheLatest = latest ? decideOnTheLatestBroadcast(latest, facts) : NOTHING;
  // Saving the room's sound, and whatever is certain, comes before older recordings. Questions come
  // after them.
  const isPressing =
    onTheLatest.do === 'carryOn' ||
    onTheLatest.do === 'finish' ||
    (onTheLatest.do === 'waitForTheAnswer' && onTheLatest.recordAgain);
  if (isPressing) return onTheLatest;
  const older = broadcasts.slice(0, -1).find(({ id }) => !notFinished.has(id));
  if (older) return { do: 'finish', recording: older, because: 'broadcastAgain' };
  if (onTheLatest.do !== 'nothing') return onTheLatest;

  const neverJoined = considered.find(
    ({ over, joined, joining, joinFailed }) => over && !joined && !joining && !joinFailed,
  );
  return neverJoined ? { do: 'finish', recording: neverJoined, because: null } : NOTHING;
}

function decideOnTheLatestBroadcast(
  recording: Recording,
  facts: Pick<FactsToDecideOn, 'row' | 'now' | 'alreadyTried' | 'notFinished'>,
): RecordingsDecision {
  const { row, notFinished } = facts;
  if (row !== null && !isLiveFor(row, recording.meetingId)) {
    return notFinished.has(recording.id)
      ? NOTHING
      : { do: 'finish', recording, because: 'noLongerBroadcast' };
  }
  const recordAgain = mayCarryOn(recording, facts);
  if (recording.answerWanted !== null) return { do: 'waitForTheAnswer', recording, recordAgain };
  if (recordAgain) return { do: 'carryOn', recording };
  return row === null ? NOTHING : { do: 'ask', recording };
}

/**
 * True if the last sound is recent. A time in the future comes from a clock that was set back
 * since.
 */
function mayStillBeCarriedOn({ lastRecordedAt }: Recording, now: number): boolean {
  const ago = now - lastRecordedAt;
  return ago >= 0 && ago < CARRIED_ON_WITHIN_MILLISECONDS;
}

export function latestUnfinishedRecording(
  recordings: readonly Recording[],
  now: number,
): Recording | null {
  const latest = recordings.at(-1);
  return latest && !latest.over && mayStillBeCarriedOn(latest, now) ? latest : null;
}

/**
 * Gives the recording of a meeting that was stopped here, if it is the meeting's last one on this
 * device.
 */
export function recordingStoppedHereFor(
  recordings: readonly Recording[],
  council: string,
  meetingId: number,
  stoppedHere: ReadonlySet<string>,
): Recording | null {
  const last = recordings.findLast(
    (recording) => recording.council === council && recording.meetingId === meetingId,
  );
  return last && stoppedHere.has(last.id) ? last : null;
}

function isRecordedWithoutOndraval({ made }: Recording): boolean {
  return made === 'recordedWithoutOndraval';
}

function mayCarryOn(
  recording: Recording,
  { now, alreadyTried }: Pick<FactsToDecideOn, 'now' | 'alreadyTried'>,
): boolean {
  return mayStillBeCarriedOn(recording, now) && !alreadyTried.has(recording.id);
}
