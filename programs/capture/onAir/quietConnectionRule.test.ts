/*
 * Checks when two zeros in a row lead to a new connection. The rule keeps state between answers,
 * so the order of the calls in each test matters.
 */
import { expect, test } from 'vitest';
import { QuietConnectionRule } from './quietConnectionRule.ts';
import type { VorbelsStreamAnswer } from './streamAnswer.ts';

const zero = (checkedAt: string | null): VorbelsStreamAnswer => ({
  state: 'live',
  checkedAt,
  bytesInRate: 0,
  pushConnected: null,
});

/** Two zeros of two checks, on a connection of this age. */
function twoZeros(rule: QuietConnectionRule, age: number): boolean {
  rule.takeAnAnswer(zero('a'), age);
  return rule.takeAnAnswer(zero('b'), age);
}

test('asks for a new connection less and less often while that cures nothing', () => {
  const rule = new QuietConnectionRule();
  // The wait doubles from 20,000 with each new connection asked for; the fifth would be 320,000
  // and is held at 300,000.
  for (const settling of [20_000, 40_000, 80_000, 160_000, 300_000, 300_000]) {
    expect(rule.settlingMilliseconds()).toBe(settling);
    // An age equal to the settling time does not count yet; one millisecond more does.
    expect(twoZeros(rule, settling)).toBe(false);
    expect(twoZeros(rule, settling + 1)).toBe(true);
  }
  rule.forget();
  // Forgetting drops the zero seen, not the longer wait. Only a rate above 0 brings that back,
  // even from a meeting that is offline.
  expect(rule.settlingMilliseconds()).toBe(300_000);
  rule.takeAnAnswer({ ...zero('c'), bytesInRate: 1, state: 'offline' }, 0);
  expect(rule.settlingMilliseconds()).toBe(20_000);
});

test.each<[string, VorbelsStreamAnswer, number]>([
  ['the same check once more', zero('a'), 30_000],
  ['a check without a name', zero(null), 30_000],
  ['a rate', { ...zero('b'), bytesInRate: 5 }, 30_000],
  ['no rate', { ...zero('b'), bytesInRate: null }, 30_000],
  ['a meeting that is not running', { ...zero('b'), state: 'paused' }, 30_000],
  ['a young connection', zero('b'), 20_000],
])('no new connection is asked for when what follows a zero is %s', (_, answer, age) => {
  const rule = new QuietConnectionRule();
  expect(rule.takeAnAnswer(zero('a'), 30_000)).toBe(false);
  expect(rule.takeAnAnswer(answer, age)).toBe(false);
});

test('another answer between two zeros, or a new connection, begins the count again', () => {
  const rule = new QuietConnectionRule();
  rule.takeAnAnswer(zero('a'), 30_000);
  // A zero without a check time clears the one before, so "b" is a first zero again.
  rule.takeAnAnswer(zero(null), 30_000);
  expect(rule.takeAnAnswer(zero('b'), 30_000)).toBe(false);
  rule.forget();
  expect(rule.takeAnAnswer(zero('c'), 30_000)).toBe(false);
  expect(rule.takeAnAnswer(zero('d'), 30_000)).toBe(true);
});
