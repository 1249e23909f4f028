/** When to try again what has failed: at once, then after 1, 2 and 5 ticks, then every 10. */
const TICKS_BEFORE_EACH_ATTEMPT = [0, 0, 1, 2, 5] as const;
const TICKS_BEFORE_EVERY_LATER_ATTEMPT = 10;

export function ticksBeforeTheNextAttempt(failuresInARow: number): number {
  return TICKS_BEFORE_EACH_ATTEMPT[Math.max(failuresInARow, 0)] ?? TICKS_BEFORE_EVERY_LATER_ATTEMPT;
}
