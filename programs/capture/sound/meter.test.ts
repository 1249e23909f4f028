/*
 * Checks that levels depend on the count of samples alone, with a part-filled level carried from
 * one call to the next.
 */
import { expect, test } from 'vitest';
import { createMeter, type SoundLevel } from './meter.ts';

const buffer = (...samples: number[]) => new Uint8Array(Int16Array.from(samples).buffer);
const many = (count: number, size: number) => buffer(...Array.from({ length: count }, () => size));

test('a level comes for every 4800 samples, however they are cut', () => {
  const levels: SoundLevel[] = [];
  const meter = createMeter((level) => levels.push(level));
  meter.add(many(4799, 0));
  expect(levels).toEqual([]);
  meter.add(many(1, 0));
  expect(levels).toEqual([{ peak: -Infinity, average: -Infinity }]);
  // The first 4800 of these fill the second level and 4799 wait; the half-scale sample completes
  // the third, pulling its average just under 0.
  meter.add(many(9599, -32_768));
  meter.add(buffer(16_384));
  expect(levels).toHaveLength(3);
  expect(levels[1]).toEqual({ peak: 0, average: 0 });
  expect(levels[2]?.average).toBeLessThan(0);
});
