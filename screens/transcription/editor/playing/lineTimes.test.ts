/*
 * Checks where a transcript line falls once pieces of the recording are cut out, and that without
 * cuts, with `null` for the kept pieces, its start stays as it is.
 */
import { expect, test } from 'vitest';
import { isCutOut, lineStartInTheVersion, lineTime } from './lineTimes.ts';

/** The first minute and the fourth are cut out. */
const KEPT = [
  { from: 60_000, to: 180_000, at: 0 },
  { from: 240_000, to: 3_900_000, at: 120_000 },
];

// A piece's end is outside it, so 180 s counts as cut and keeps its original time. At 240.9 s the
// sum is 240,900 − 240,000 + 120,000 = 120,900 ms, shown rounded down as 0:02:00.
test.each([
  [30, '0:00:30', true],
  [60, '0:00:00', false],
  [180, '0:03:00', true],
  [240.9, '0:02:00', false],
  [3899.9, '1:02:59', false],
])('a line at %i s of the original is at %s', (start, at, isCut) => {
  const line = { seq: 1, start, speaker: 0, text: '', corrected: false };
  expect([lineTime(line, KEPT), isCutOut(line, KEPT)]).toEqual([at, isCut]);
  expect([lineStartInTheVersion(line, null), isCutOut(line, null)]).toEqual([start, false]);
});
