/*
 * Checks the level words, the fall of the meter's bar and mark, the lapse of old readings and the
 * steps of a microphone choice. Time is given as a number or moved by hand timers, so no test
 * waits for the clock.
 */
import { expect, test } from 'vitest';
import { createHandTimers } from '../../../testing/handTimers.ts';
import type { DeviceCaptureLevel } from '../../capture/deviceCapture.ts';
import { createCaptureLevel } from './captureLevel.ts';
import { acrossTheMeter, nextMeterReading, soundLevelWord } from './meterReading.ts';
import { choiceNow, giveUpWaiting, isListOpen, NOTHING_PICKED, pick } from './microphoneChoice.ts';

// The rows sit on the edges: a peak of -6 is already loud whatever the average, an average of -60
// is quiet and no longer silent, and -40 is good.
test.each([
  [-5, -70, 'Loud'],
  [-6, -30, 'Loud'],
  [-8, -65, 'Silent'],
  [-8, -60, 'Quiet'],
  [-8, -40, 'Good'],
])('a peak of %d with an average of %d is %s', (peak, average, word) => {
  expect(soundLevelWord({ peak, average })).toBe(word);
});

test('after a loud moment the bar falls at once, and the mark a second later', () => {
  const loud = nextMeterReading(null, -10, 0);
  const after = nextMeterReading(loud, -50, 500);
  // In 500 ms the bar falls by 28 × 0.5 = 14, from -10 to -24, while the mark uses up half of its
  // 1000 ms hold.
  expect(after).toEqual({ bar: -24, mark: -10, markHeldFor: 500 });
  // The mark has 500 ms of hold left, so it falls for the other 500 ms, to -24. The bar would
  // reach -52, but the new peak stops it at -50.
  expect(nextMeterReading(after, -50, 1000)).toEqual({ bar: -50, mark: -24, markHeldFor: 0 });
  expect(nextMeterReading(after, Number.NaN, 60_000)).toMatchObject({ bar: -60, mark: -60 });
  expect([-90, -60, -20, 3].map((level) => Math.round(acrossTheMeter(level)))).toEqual([
    0, 0, 67, 100,
  ]);
});

test('a level that is not repeated is no longer a reading, and listening stops at the end', async () => {
  const timers = createHandTimers();
  let say: ((level: DeviceCaptureLevel) => void) | null = null;
  const capture = {
    async onLevel(listener: (level: DeviceCaptureLevel) => void) {
      say = listener;
      return () => void (say = null);
    },
  };
  const level = createCaptureLevel(capture, timers);
  const heard = { peak: -20, average: -30 };
  say!(heard);
  timers.pass(1400);
  // This second reading restarts the wait. Without that, the level would lapse during the next
  // 1400 ms, and the last 100 ms complete the 1500.
  say!(heard);
  timers.pass(1400);
  expect(level.state()).toEqual(heard);
  timers.pass(100);
  expect(level.state()).toBeNull();
  level.end();
  // The stop function runs in a promise callback, so the test has to yield once before it looks.
  await Promise.resolve();
  expect(say).toBeNull();
});

test('a microphone has changed once the officer confirms it and the capture uses it', () => {
  const before = { chosen: 1, offered: [1, 2] };
  const opened = { ...NOTHING_PICKED, openedOver: 1 };
  const picked = choiceNow(pick(opened, 2), before);
  expect(isListOpen(picked, before)).toBe(true);
  const confirmed = { ...picked, isConfirmed: true };

  const after = { chosen: 2, offered: [1, 2] };
  const taken = choiceNow(confirmed, after);
  // The capture now uses 2, so the pick has nothing to wait for, and the list that was opened over
  // 1 closes.
  expect(taken).toEqual(NOTHING_PICKED);
  expect(isListOpen(taken, after)).toBe(false);

  const refused = choiceNow(giveUpWaiting(confirmed, 1), before);
  expect(refused).toMatchObject({ picked: null, stayedWith: { chosen: 1 } });
  expect(isListOpen(refused, before)).toBe(true);
  // The capture has changed the microphone after all.
  expect(choiceNow(refused, after).stayedWith).toBeNull();
});

test('without a microphone in use the list is open, and nothing says that one was kept', () => {
  const now = { chosen: null, offered: [1, 2] };
  expect(isListOpen(NOTHING_PICKED, now)).toBe(true);
  expect(choiceNow(NOTHING_PICKED, now).stayedWith).toBeNull();
  // The microphone that was picked has been unplugged.
  expect(choiceNow(pick(NOTHING_PICKED, 3), now)).toEqual(NOTHING_PICKED);
});
