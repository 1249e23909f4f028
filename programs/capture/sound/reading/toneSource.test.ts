/*
 * Moves the tone by a clock and a timer of the test's own, then measures one second of it for
 * level and frequency.
 */
import { expect, test } from 'vitest';
import { createMeter, type SoundLevel } from '../meter.ts';
import { startToneSource, toneSamples } from './toneSource.ts';

test('the tone gives what the clock passed, never breaks its phase, and owes a second at most', async () => {
  let milliseconds = 5000;
  const givings = new Set<() => void>();
  const given: Buffer[] = [];
  const tone = startToneSource({
    now: () => milliseconds,
    every(interval, action) {
      expect(interval).toBe(20);
      givings.add(action);
      return () => void givings.delete(action);
    },
  });
  tone.standardOutput.on('data', (samples: Buffer) => given.push(samples));
  // The last time is after 90 seconds asleep.
  for (const at of [0, 19, 21, 21, 2521, 92_521]) {
    milliseconds = 5000 + at;
    for (const give of givings) give();
  }
  tone.end();
  expect(givings).toEqual(new Set());
  expect(await tone.exited).toEqual({ code: 0, signal: null });
  await new Promise((resolve) => tone.standardOutput.on('end', resolve));
  // At 48 samples a millisecond, 19 ms give 912 and 21 ms make 1008, so 96 more; the repeated 21
  // gives nothing. The next 2500 ms owe 120,000, of which 48,000 are given and the rest dropped.
  expect(given.map((samples) => samples.length / 2)).toEqual([912, 96, 48_000, 48_000]);
  expect(Buffer.concat(given)).toEqual(Buffer.from(toneSamples(0, 97_008)));
});

test('the tone is a sine of 997 Hz, 20 dB below full scale', () => {
  const levels: SoundLevel[] = [];
  const second = toneSamples(0, 48_000);
  createMeter((level) => levels.push(level)).add(second);
  expect(levels).toHaveLength(10);
  for (const { peak, average } of levels) {
    expect(peak).toBeCloseTo(-20, 2);
    // The average of a sine lies 3.01 dB below its peak.
    expect(average).toBeCloseTo(-23.01, 1);
  }
  const samples = new Int16Array(second.buffer);
  // For the first sample, `at(-1)` is the last one, so the rise across the second's seam is
  // counted too.
  const risesThroughZero = samples.filter((size, at) => size >= 0 && (samples.at(at - 1) ?? 0) < 0);
  expect(risesThroughZero).toHaveLength(997);
});
