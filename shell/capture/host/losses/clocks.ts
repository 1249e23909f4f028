/**
 * The host judges by its own ticks. They make up for no second in which the process did not run, so
 * two clocks stand beside them: they can only make vorbels's last answer older, never fresher.
 */
import type { Host } from '../host.ts';

export type Clocks = {
  readonly monotonicMilliseconds: number;
  /** The calendar clock. */
  readonly wallClockMilliseconds: number;
};

/** A tick is due every second, and a busy computer delays one by tenths of a second at most. */
const TICKS_MISSED_AFTER_MILLISECONDS = 2000;
/** By the calendar clock: the computer has slept, or the process was held for long. */
export const TICKS_STOPPED_AFTER_MILLISECONDS = 10_000;

export function readTheClocks(
  parts: Pick<Host['parts'], 'monotonicMilliseconds' | 'wallClockMilliseconds'>,
): Clocks {
  return {
    // In whole ones, as the log says how far apart two readings are.
    monotonicMilliseconds: Math.round(parts.monotonicMilliseconds()),
    wallClockMilliseconds: parts.wallClockMilliseconds(),
  };
}

export type TimeSince = {
  readonly byTheMonotonicClock: number;
  readonly byTheWallClock: number;
  /** The larger of the two: a calendar clock moved back shortens nothing. */
  readonly byTheClocks: number;
};

export function timeSince(host: Host, then: Clocks): TimeSince {
  const now = readTheClocks(host.parts);
  const byTheMonotonicClock = now.monotonicMilliseconds - then.monotonicMilliseconds;
  const byTheWallClock = Math.max(now.wallClockMilliseconds - then.wallClockMilliseconds, 0);
  return {
    byTheMonotonicClock,
    byTheWallClock,
    byTheClocks: Math.max(byTheMonotonicClock, byTheWallClock),
  };
}

/** Withdraws On air after missed ticks, until vorbels answers again; nothing is reconnected. */
export function lookAtTheClocks(host: Host): void {
  const now = readTheClocks(host.parts);
  const monotonicGap = now.monotonicMilliseconds - host.lastLook.monotonicMilliseconds;
  const wallClockGap = now.wallClockMilliseconds - host.lastLook.wallClockMilliseconds;
  host.lastLook = now;
  if (Math.max(monotonicGap, wallClockGap) <= TICKS_MISSED_AFTER_MILLISECONDS) return;

  host.ticksMissedFound += 1;
  const under = host.broadcast;
  if (under === null || under.endingBecause !== null) return;
  host.parts.log(
    `${monotonicGap} ms by the monotonic clock and ${wallClockGap} ms by the wall clock since the last tick, question or answer, where a tick is due every second: ticks late or missed, the computer slept or this process was held, so vorbels' last answer is no longer taken as fresh`,
  );
  under.lastStreamAnswer = null;
  // A reading of nothing from before the gap and one from after it are not two checks running.
  under.quietConnectionRule.forget();
}

/** For the log. Notes and messages can hold a number that no calendar has a time for. */
export function timeInWords(atClock: number): string {
  const time = new Date(atClock);
  return Number.isNaN(time.getTime()) ? String(atClock) : time.toISOString();
}
