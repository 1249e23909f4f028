import { expect, test } from 'vitest';
import { isAbandoned } from './recordingIsOver.ts';

test.each([
  [43_200_000, false],
  [43_200_001, true],
  [-1, false],
  [1_790_000_000_000, false],
])('a meeting last recorded %i ms ago counts as abandoned: %s', (ago, isSo) => {
  const now = 1_790_000_000_000;
  expect(isAbandoned(now - ago, now)).toBe(isSo);
});
