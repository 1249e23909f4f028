/**
 * The host counts time in ticks. Seconds in which the process did not run have no ticks, so two
 * clocks are read as well: they can make vorbels's last answer older, never fresher.
 */
import type { CaptureHostParts } from '../captureHostParts.ts';

export type Clocks = {
  readonly monotonicMilliseconds: number;
  /** The calendar clock. */
  readonly wallClockMilliseconds: number;
};

/** After a longer gap by the calendar clock, the computer slept or the process was held up. */
export const TICKS_STOPPED_AFTER_MILLISECONDS = 10_000;

type ClockParts = Pick<CaptureHostParts, 'monotonicMilliseconds' | 'wallClockMilliseconds'>;

export function readTheClocks(parts: ClockParts): Clocks {
  return {
    // Rounded, as the log gives the time between two readings.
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

export function timeSince(parts: ClockParts, then: Clocks): TimeSince {
  const now = readTheClocks(parts);
  const byTheMonotonicClock = now.monotonicMilliseconds - then.monotonicMilliseconds;
  const byTheWallClock = Math.max(now.wallClockMilliseconds - then.wallClockMilliseconds, 0);
  return {
    byTheMonotonicClock,
    byTheWallClock,
    byTheClocks: Math.max(byTheMonotonicClock, byTheWallClock),
  };
}

/** For the log. A number that no calendar has a time for, as a message may hold, stays a number. */
export function timeInWords(atClock: number): string {
  const time = new Date(atClock);
  return Number.isNaN(time.getTime()) ? String(atClock) : time.toISOString();
}
