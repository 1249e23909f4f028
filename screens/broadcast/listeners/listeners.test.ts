/*
 * Checks how samples of listeners are read, worded, merged and drawn, and how the still picture is
 * kept up to date. The first tests call plain functions with short lists of samples. The last one
 * runs the picture's controller with timers and a clock that are moved by hand, and waits for its
 * promises after each step.
 */
import { setImmediate as settled } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { createHandTimers } from '../../../testing/handTimers.ts';
import { viewerTrendIn } from '../../vorbels/broadcasts/monitor.ts';
import { listenersTrend } from '../words/listeners.ts';
import { mergeListenerHistory, sinceTheStart } from './listenerHistory.ts';
import { listenersChart } from './listenersChart.ts';
import { createLivePicture } from './livePicture.ts';

const NOON = Date.parse('2026-03-05T12:00:00Z');
const MINUTE = 60_000;

function viewers(...counts: number[]) {
  return counts.map((count) => ({ viewers: count }));
}

function at(time: number, count: number) {
  return { sampledAt: new Date(time).toISOString(), viewers: count };
}

test('samples are read in each form in which vorbels writes them', () => {
  // Seven values give four samples, so a value that cannot be read costs its own sample and not
  // the whole trend. 3.5 is rounded to 4, and the text '12' becomes a number.
  const written = [3.5, '12', '', null, undefined, -1, 'many'];
  const trend = viewerTrendIn({
    viewer_trend: written.map((unique_viewers) => ({ unique_viewers })),
  });
  expect(trend.map((sample) => sample.viewers)).toEqual([4, 12, 0, 0]);
});

// In the fourth row the 3 is compared with the 5 of ten samples earlier, which gives "Down 2". The
// 40 is eleven minutes back, so it counts for the highest number but not for the change.
test.each([
  [[], null],
  [[7], 'Most 7'],
  [[7, 9], 'Up 2 in the last 1 minute · most 9'],
  [[40, 5, 5, 5, 5, 5, 5, 5, 5, 5, 5, 3], 'Down 2 in the last 10 minutes · most 40'],
  [[4, 4, 4], 'No change in the last 2 minutes · most 4'],
])('the trend of %j', (counts, words) => {
  expect(listenersTrend(viewers(...counts))).toBe(words);
});

test('the history leaves out earlier broadcasts, and a later answer replaces an earlier one', () => {
  const first = mergeListenerHistory([], [at(NOON - MINUTE, 9), at(NOON, 1), at(NOON, 2)]);
  const all = mergeListenerHistory(first, [{ sampledAt: '', viewers: 5 }, at(NOON + MINUTE, 3)]);
  // The sample at NOON is 30 seconds before the start and stays, while the one 90 seconds before
  // it goes.
  expect(sinceTheStart(all, NOON + 30_000)).toEqual([
    { at: NOON, viewers: 2 },
    { at: NOON + MINUTE, viewers: 3 },
  ]);
});

test('the chart of a single sample is a minute wide, and shows the marks near it', () => {
  const marks = [
    { label: '1', at: NOON - 90_000 },
    { label: '2', at: NOON - 30_000 },
    { label: '3', at: NOON + 1000 },
  ];
  const samples = [{ at: NOON, viewers: 0 }];
  const chart = listenersChart(samples, marks, null);
  // With 0 viewers the top line still stands at 4.
  expect(chart?.grid.map((line) => line.viewers)).toEqual([4, 2, 0]);
  // The third mark has no label, as it would cover the second's.
  expect(chart?.marks).toMatchObject([{ x: 36, label: '2' }, { label: null }]);
  // A start at NOON drops the second mark, so the third has room for its label.
  expect(listenersChart(samples, marks, NOON)?.marks).toMatchObject([{ label: '3' }]);
});

test("a stream without a picture shows none, and a picture's age grows", async () => {
  const timers = createHandTimers();
  let now = 0;
  let found: 'signalArriving' | 'frame' = 'signalArriving';
  const picture = createLivePicture({
    readLivePicture: async () => ({ shows: found, address: 'https://pictures.example/1' }),
    readStreamHealth: async () => null,
    timers,
    monotonicNow: () => now,
  });
  // The clock moves before the timers fire, so their callbacks see the new time.
  const pass = async (milliseconds: number) => {
    now += milliseconds;
    timers.pass(milliseconds);
    await settled();
  };
  await pass(0);
  expect(picture.state().shows).toBe('nothing');
  found = 'frame';
  await pass(30_000);
  await pass(2500);
  // The frame was read at 30,000 and the clock now says 32,500, so the age is 2.5 seconds, rounded
  // down.
  expect(picture.state()).toMatchObject({ shows: 'frame', ageSeconds: 2 });
});
