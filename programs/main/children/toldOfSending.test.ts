import { expect, test } from 'vitest';
import { createHandTimers } from '../../../testing/handTimers.ts';
import { toldOfSendingOnTime } from './toldOfSending.ts';

test('bytes are told once a second, a change of state at once, and the last change always', () => {
  const timers = createHandTimers();
  let now = 0;
  const toldAt: number[] = [];
  const told = toldOfSendingOnTime(
    () => void toldAt.push(now),
    () => now,
    timers,
  );
  const at = (then: number, change?: 'bytes' | 'state') => {
    timers.pass(then - now);
    now = then;
    if (change) told.changed(change === 'bytes');
  };
  at(0, 'bytes');
  at(200, 'bytes');
  at(900, 'bytes');
  expect(toldAt).toEqual([0]);
  now = 1000;
  timers.pass(100);
  expect(toldAt).toEqual([0, 1000]);
  at(1500, 'bytes');
  at(1700, 'state');
  at(2699);
  expect(toldAt).toEqual([0, 1000, 1700]);
  at(2700, 'bytes');
  expect(toldAt).toEqual([0, 1000, 1700, 2700]);
});
