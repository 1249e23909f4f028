/** Timers that are due when a test says that the time has passed. */
import type { Timers } from '../tools/timers.ts';

export type HandTimers = Timers & {
  pass(milliseconds: number): void;
  /** How long each timer still has to wait. */
  due(): number[];
  /** How much time has passed in all. */
  now(): number;
};

export function createHandTimers(): HandTimers {
  const waiting = new Set<{ readonly at: number; readonly callback: () => void }>();
  let now = 0;
  return {
    after(milliseconds, callback) {
      const timer = { at: now + milliseconds, callback };
      waiting.add(timer);
      return () => void waiting.delete(timer);
    },
    due: () => [...waiting].map(({ at }) => at - now),
    now: () => now,
    pass(milliseconds) {
      now += milliseconds;
      for (const timer of waiting) {
        if (timer.at <= now && waiting.delete(timer)) timer.callback();
      }
    },
  };
}
