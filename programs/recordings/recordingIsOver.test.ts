/*
 * Checks the twelve-hour limit, exclusive at its edge, and which time it counts from.
 */
import { expect, test } from 'vitest';
import { newNotes } from '../../testing/newNotes.ts';
import { isAbandoned } from './recordingIsOver.ts';

test.each([
  [43_200_000, false],
  [43_200_001, true],
  [-1, false],
  [1_790_000_000_000, false],
])('a meeting last recorded %i ms ago counts as abandoned: %s', (ago, isSo) => {
  const now = 1_790_000_000_000;
  expect(isAbandoned({ ...newNotes(), lastRanAtClock: now - ago }, [], now)).toBe(isSo);
});

test('a meeting with sound is timed from its last, whatever its notes say', () => {
  const notes = newNotes();
  // The latest part is exactly 43,200,000 ms old, so not abandoned; the notes' time of 1 would
  // have given true.
  expect(isAbandoned({ ...notes, lastRanAtClock: 1 }, [5, 43_200_000, null], 86_400_000)).toBe(
    false,
  );
  expect(isAbandoned({ ...notes, lastRanAtClock: 86_400_000 }, [5], 86_400_000)).toBe(true);
});
