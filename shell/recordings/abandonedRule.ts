/** When a meeting that nobody stopped counts as abandoned: until then it may still be carried on. */

export const ABANDONED_AFTER_MILLISECONDS = 12 * 60 * 60 * 1000;

/** Both by the calendar clock; 0 when nothing says when it was last recorded. */
export function isAbandoned(lastRecordedAtClock: number, nowClock: number): boolean {
  return lastRecordedAtClock > 0 && nowClock - lastRecordedAtClock > ABANDONED_AFTER_MILLISECONDS;
}
