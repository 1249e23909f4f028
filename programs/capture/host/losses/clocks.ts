/**
 * The host judges by its own ticks. They make up for no second in which the process did not run, so
 * two clocks stand beside them: they can only make vorbels's last answer older, never fresher.
 */
import type { CaptureHostParts } from '../captureHostParts.ts';

export type Clocks = {
  readonly monotonicMilliseconds: number;
  /** The calendar clock. */
  readonly wallClockMilliseconds: number;
};

/** By the calendar clock: the computer has slept, or the process was held for long. */
export const TICKS_STOPPED_AFTER_MILLISECONDS = 10_000;

type ClockParts = Pick<CaptureHostParts, 'monotonicMilliseconds' | 'wallClockMilliseconds'>;

export function readTheClocks(parts: ClockParts): Clocks {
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

/** For the log. Notes and messages can hold a number that no calendar has a time for. */
export function timeInWords(atClock: number): string {
  const time = new Date(atClock);
  return Number.isNaN(time.getTime()) ? String(atClock) : time.toISOString();
}
