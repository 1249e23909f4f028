/*
 * Checks the two limits on quiet ticks: before a program has given anything, and after.
 */
import { expect, test } from 'vitest';
import { afterATick, givesNothing, newProgramWatch } from './programWatch.ts';

test.each([
  { hasGiven: false, stillFine: 9, givenUpAt: 10 },
  { hasGiven: true, stillFine: 1, givenUpAt: 2 },
])('a quiet program is given up on in time: %o', ({ hasGiven, stillFine, givenUpAt }) => {
  let watch = newProgramWatch();
  // The quiet tick comes first to show that giving sets the count back to 0.
  if (hasGiven) watch = afterATick(afterATick(watch, false), true);
  for (let tick = 1; tick <= givenUpAt; tick += 1) {
    watch = afterATick(watch, false);
    if (tick === stillFine) expect(givesNothing(watch)).toBe(false);
  }
  expect(givesNothing(watch)).toBe(true);
});
