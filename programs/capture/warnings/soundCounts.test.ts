/*
 * Feeds both counts tick by tick, checking just below a threshold, at it, and what breaks the run.
 */
import { expect, test } from 'vitest';
import { createLowLevelCount, createZeroCount } from './soundCounts.ts';

test('the level is low once it has been for thirty ticks in a row', () => {
  const count = createLowLevelCount();
  const lowFor = (ticks: number) => {
    for (let tick = 0; tick < ticks; tick += 1) count.tick([-55.1, null]);
  };
  lowFor(29);
  count.tick([]);
  expect(count.hasBeenLowLongEnough()).toBe(false);
  lowFor(1);
  expect(count.hasBeenLowLongEnough()).toBe(true);
  // -55 is not below the floor of -55, so this one average makes the tick not low.
  count.tick([-80, -55]);
  expect(count.hasBeenLowLongEnough()).toBe(false);
});

test('zeros count after five ticks in a row, and then until there is sound', () => {
  const count = createZeroCount();
  const zerosFor = (ticks: number) => {
    for (let tick = 0; tick < ticks; tick += 1) count.tick(true, [null, null]);
  };
  zerosFor(4);
  // The unread tick sets the zeros back to 0, so the next four make 4, not 8.
  count.tick(false, [null]);
  zerosFor(4);
  expect(count.holds()).toBe(false);
  zerosFor(1);
  count.tick(false, []);
  expect(count.holds()).toBe(true);
  count.tick(true, [null, -90]);
  expect(count.holds()).toBe(false);
});
