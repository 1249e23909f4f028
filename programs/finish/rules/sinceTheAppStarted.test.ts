/*
 * Checks the three memories kept while the application runs, with times passed in by hand and
 * callbacks that collect what is told, so that both the answers and the notices can be compared.
 */
import { expect, test } from 'vitest';
import { NOBODY } from '../../../protocol/finishProtocol.ts';
import {
  createJoinsWantingDiskSpace,
  createSendingNow,
  rememberedSinceTheAppStarted,
} from './sinceTheAppStarted.ts';

test('a join waits an hour for disk space, unless the clock is set back', () => {
  const wanting = createJoinsWantingDiskSpace();
  expect(wanting.waiting('a', 0)).toBe(false);
  wanting.refused('a', 1000);
  expect(wanting.waiting('a', 1000)).toBe(true);
  expect(wanting.waiting('a', 3_600_999)).toBe(true);
  // Exactly an hour has passed, 3,601,000 - 1,000 = 3,600,000, and the limit itself no longer
  // waits.
  expect(wanting.waiting('a', 3_601_000)).toBe(false);
  wanting.refused('a', 1000);
  expect(wanting.waiting('a', 999)).toBe(false);
  // The call before saw -1 milliseconds and deleted the refusal, so even the moment of the refusal
  // no longer waits.
  expect(wanting.waiting('a', 1000)).toBe(false);
});

test('the main process is told of what it does not know, and once', () => {
  const told: unknown[] = [];
  const remembered = rememberedSinceTheAppStarted((what) => void told.push(what));
  // takeIn adds without telling, which is why 'a' and 'x' are missing from told.
  remembered.takeIn(['a'], ['x']);
  for (const recording of ['a', 'b', 'b']) remembered.joinFailed(recording);
  expect(['x', 'y', 'y'].map((what) => remembered.noteSaid(what))).toEqual([false, true, false]);
  expect(told).toEqual([
    { kind: 'joinFailed', recording: 'b' },
    { kind: 'said', what: 'y' },
  ]);
  expect(remembered.joinsFailed()).toEqual(['a', 'b']);
  expect(remembered.joinFailedSinceTheAppStarted('a')).toBe(true);
});

test('the bytes written are of the send in hand', () => {
  const told: unknown[] = [];
  const sending = createSendingNow((...what) => void told.push(what));
  sending.ended('a');
  sending.bytesWritten('a', 5);
  expect([sending.goingAs('a'), sending.bytesWrittenOf('a')]).toEqual([NOBODY, 0]);
  sending.began('a', 7);
  sending.bytesWritten('a', 5);
  expect([sending.goingAs('a'), sending.bytesWrittenOf('a')]).toEqual([7, 5]);
  // Beginning again replaces the entry, which sets its bytes back to 0 and tells true a second
  // time.
  sending.began('a', 7);
  expect(sending.bytesWrittenOf('a')).toBe(0);
  sending.ended('a');
  expect(sending.isGoing('a')).toBe(false);
  expect(told).toEqual([
    ['a', true],
    ['a', true],
    ['a', false],
  ]);
});
