/** The computer's last sleep, found or suspected. The loss of a capture process counts as one too. */
import { RECORDED_AT_ONCE_WITHIN_MILLISECONDS } from '../../../../protocol/captureProtocol.ts';

/**
 * How far a sleep has come to be settled:
 *
 *     suspected  the ticks stopped, and the connection has lived through it so far
 *     asleep     the computer is not known to be back
 *     back       someone has yet to say whether the meeting is still going on
 *     settled    someone has said so, or the connection has lived through it, or there was none
 */
type SleepState = 'suspected' | 'asleep' | 'back' | 'settled';

type Written = {
  state: SleepState;
  lostAtClock: number;
  /** Null when the sleep was told of before the computer was back. */
  backAtClock: number | null;
  ticksSince: number;
  /** The main process has yet to tell of this sleep's waking. */
  wakingOwed: boolean;
  /** The parts begun since the sleep: until it is settled, they may not be the meeting's. */
  partsBegun: readonly string[];
};

export type LastSleep = Readonly<Written>;

export function noSleepYet(): LastSleep {
  return {
    state: 'settled',
    lostAtClock: 0,
    backAtClock: null,
    ticksSince: 0,
    wakingOwed: false,
    partsBegun: [],
  };
}

/** Parts that an earlier sleep left in doubt stay in doubt. */
export function fallAsleep(
  sleep: Written,
  found: Pick<Written, 'state' | 'lostAtClock' | 'backAtClock' | 'wakingOwed'>,
): void {
  const partsBegun = partsInDoubt(sleep) ?? [];
  Object.assign(sleep, found, { ticksSince: 0, partsBegun });
}

export function countTheTickSinceTheSleep(sleep: Written): void {
  sleep.ticksSince += 1;
}

export function comeBack(sleep: Written): void {
  sleep.state = 'back';
}

export function settleTheSleep(sleep: Written): void {
  sleep.state = 'settled';
}

export function oweItsWaking(sleep: Written): void {
  sleep.wakingOwed = true;
}

/** Whether the waking told is the one that was owed. */
export function takeItsWaking(sleep: Written): boolean {
  const { wakingOwed } = sleep;
  sleep.wakingOwed = false;
  return wakingOwed;
}

/** The parts begun since a sleep that is not settled; null when there is no such sleep. */
export function partsInDoubt({ state, partsBegun }: LastSleep): readonly string[] | null {
  return state === 'settled' ? null : partsBegun;
}

export function doubtThePart(sleep: Written, fileName: string): void {
  if (sleep.state !== 'settled') sleep.partsBegun = [...sleep.partsBegun, fileName];
}

/** A loss of less than no time, by a calendar clock that was moved back, is not a recent one. */
export function lostRecently(lostAtClock: number, backAtClock: number): boolean {
  const lostFor = backAtClock - lostAtClock;
  return lostFor >= 0 && lostFor < RECORDED_AT_ONCE_WITHIN_MILLISECONDS;
}
