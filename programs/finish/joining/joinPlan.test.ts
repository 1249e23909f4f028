/*
 * Checks where the join lays silence between parts, and which clock measures the time between two
 * parts. Plans are compared as short texts of frame counts, at 48 kHz, where a frame of 1024
 * samples lasts 21.33 ms.
 */
import { expect, test } from 'vitest';
import type { NotedPart } from '../../recordings/recordingNotes.ts';
import { millisecondsBetween, planTheJoin } from './joinPlan.ts';

const HOUR = 3_600_000;

/**
 * All clocks stand at 0 in one process, so a test gives only the times that matter to it.
 */
function part(number: number, began: Partial<NotedPart>): NotedPart {
  return {
    file: `part-${number}.aac`,
    beganAtClock: 0,
    beganAtSinceBoot: 0,
    bootedAtClock: 0,
    beganBy: { process: 'a', milliseconds: 0 },
    confirmed: true,
    sentToWowza: false,
    ...began,
  };
}

/**
 * The plan for parts that began and hold frames as given, written as "silence, part, silence, part
 * ...".
 */
function planned(silenceBefore: number, ...parts: [beganAt: number, frames: number][]) {
  const { steps, frames, silentFrames, holesNotFilled } = planTheJoin(
    {
      sampleRate: 48_000,
      silenceBeforeMilliseconds: silenceBefore,
      parts: parts.map(([milliseconds], index) =>
        part(index + 1, { beganBy: { process: 'a', milliseconds } }),
      ),
      partsLeftOut: 0,
    },
    parts.map(([, frames]) => frames),
  );
  const silences = steps.filter(({ kind }) => kind === 'silence');
  // Runs while the table below is built, so these sums are checked for every plan before its case
  // starts.
  expect(silences.reduce((sum, step) => sum + step.frames, 0)).toBe(silentFrames);
  expect(steps.reduce((sum, step) => sum + step.frames, 0)).toBe(frames);
  const inWords = steps.map((step) =>
    step.kind === 'part' ? `${step.part.file} ${step.frames}` : `silence ${step.frames}`,
  );
  return [inWords.join(', ').replaceAll(/part-(\d)\.aac/g, 'part $1'), holesNotFilled];
}

// Parts are placed by their time from the start, and only the place is rounded. In the second case
// part 3 belongs at 70,000 ms, frame 3281; 3100 are laid, which leaves 181 of silence. In the
// third, 62 ms is frame 2.9, so part 3 goes at 3 with 2 laid and gets one silent frame, which
// rounding each short hole by itself would lose. Twelve hours are 2,025,000 frames; one more
// leaves the hole unfilled and counted, and the next part is placed afresh: 46.875 − 1 gives 46.
test.each([
  [
    'an overlap is taken out of no later hole twice',
    planned(5000, [0, 1000], [60_000, 3000], [70_000, 100]),
    ['silence 234, part 1 1000, silence 1813, part 2 3000, part 3 100', 0],
  ],
  [
    'the hole after an overlap ends when the next part began',
    planned(0, [0, 3000], [60_000, 100], [70_000, 1]),
    ['part 1 3000, part 2 100, silence 181, part 3 1', 0],
  ],
  [
    'milliseconds are rounded to frames once, not part by part',
    planned(0, [0, 1], [31, 1], [62, 1], [93, 1], [1000, 1]),
    ['part 1 1, part 2 1, silence 1, part 3 1, part 4 1, silence 42, part 5 1', 0],
  ],
  ['nothing was heard', planned(5000, [0, 0], [1000, 0]), ['', 0]],
  ['at most a minute before', planned(90_000, [0, 1]), ['silence 2813, part 1 1', 0]],
  ['a negative silence before', planned(-5000, [0, 1]), ['part 1 1', 0]],
  ['an empty part', planned(0, [0, 0], [30_000, 1]), ['silence 1406, part 2 1', 0]],
  [
    'a clock that went back at an empty part',
    planned(1000, [50_000, 10], [0, 0], [60_000, 10], [61_000, 10]),
    ['silence 47, part 1 10, part 3 10, silence 37, part 4 10', 1],
  ],
  [
    'a clock that went back before any sound',
    planned(1000, [50_000, 0], [0, 10]),
    ['part 2 10', 1],
  ],
  [
    'twelve hours are filled',
    planned(0, [0, 1], [12 * HOUR + 21, 1]),
    ['part 1 1, silence 2025000, part 2 1', 0],
  ],
  [
    'a longer hole is not, and the next part is placed from the one after it',
    planned(0, [0, 1], [12 * HOUR + 43, 1], [12 * HOUR + 1043, 1]),
    ['part 1 1, part 2 1, silence 46, part 3 1', 1],
  ],
])('%s', (_what, plan, wanted) => {
  expect(plan).toEqual(wanted);
});

// The pairs sit on either side of a limit: the calendar clock is believed while it differs from
// the time since boot by up to 2000 ms, and boot times up to 120,000 ms apart count as one boot.
test.each([
  ['one process', { beganBy: { process: 'a', milliseconds: 7.5 }, beganAtClock: 99_999 }, 7.5],
  ['clocks that agree', { beganAtClock: 12_000, beganAtSinceBoot: 10_000 }, 12_000],
  ['a calendar clock set meanwhile', { beganAtClock: 12_001, beganAtSinceBoot: 10_000 }, 10_000],
  ['one boot', { beganAtClock: 5, beganAtSinceBoot: 9000, bootedAtClock: 120_000 }, 9000],
  ['two boots', { beganAtClock: 5, beganAtSinceBoot: 9000, bootedAtClock: 120_001 }, 5],
])('the time between parts of %s is by the best clock they share', (_what, later, wanted) => {
  const another = { process: 'b', milliseconds: 3 };
  // `later` is spread last, so the first case can put process `a` back.
  expect(millisecondsBetween(part(1, {}), part(2, { beganBy: another, ...later }))).toBe(wanted);
});
