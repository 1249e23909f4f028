/*
 * Checks the arithmetic of the viewers chart and the rows of the usage table, without drawing
 * anything. The chart tests cover the scale, the bars and the day under the pointer, mostly at the
 * values where a rule changes. The last test joins meetings with usage rows and compares what the
 * table would show.
 */
import { expect, test } from 'vitest';
import type { TranscriptMeeting } from '../../transcription/client/records.ts';
import { usageRows } from './usageRows.ts';
import { barsFor, dayPointedAt, scaleTicks } from './viewersChart.ts';

// Steps grow as 1, 2, 5, 10, 20, 50 until five or fewer reach the peak. For 101, steps of 20 would
// take six, so 50 is used and the scale ends at 150.
test.each([
  [7, [0, 2, 4, 6, 8]],
  [100, [0, 20, 40, 60, 80, 100]],
  [101, [0, 50, 100, 150]],
  [1, [0, 1]],
])('the scale for a peak of %i', (peak, ticks) => {
  expect(scaleTicks(peak)).toEqual(ticks);
});

const days = (count: number) => Array.from({ length: count }, () => ({ date: '', viewers: 5 }));

test('bars stand on the bottom edge, with gaps while there are no more than 60', () => {
  // Four bars share a width of 100, so each has 25, less a gap of 0.5. With 5 viewers out of 20
  // the height is a quarter of 40, and y is 40 - 10 = 30.
  expect(barsFor(days(4), 20)).toEqual(
    [0, 25, 50, 75].map((x) => ({ x, y: 30, width: 24.5, height: 10 })),
  );
  expect(barsFor(days(60), 20)[0]?.width).toBeCloseTo(100 / 60 - 0.5);
  expect(barsFor(days(61), 20)[0]?.width).toBeCloseTo(100 / 61);
});

test('a pointer chooses the day below it, and the nearest when it is outside', () => {
  const box = { left: 100, width: 200 };
  // At 199 the share is 99 / 200, times 4 days is 1.98, so day 1. At 90 and 300 the result falls
  // outside 0 to 3 and is held at the ends.
  expect([90, 100, 199, 200, 300].map((at) => dayPointedAt(at, box, 4))).toEqual([0, 0, 1, 2, 3]);
  // A box without width would mean dividing by 0, so the first day is taken.
  expect(dayPointedAt(150, { left: 100, width: 0 }, 4)).toBe(0);
});

test("meetings with their transcripts' length, the latest first, then those that nobody lists", () => {
  const meeting = { title: null, live: false, lineCount: 0, summaryHeld: false };
  // Covers a readable start, one that is no date, one in milliseconds as text, and a live meeting.
  const meetings: TranscriptMeeting[] = [
    { ...meeting, meetingId: '1', startedAt: '2026-01-01T10:00:00Z', title: 'Cabinet' },
    { ...meeting, meetingId: '2', startedAt: 'long ago' },
    { ...meeting, meetingId: '3', startedAt: String(Date.parse('2026-07-01T23:30:00Z')) },
    { ...meeting, meetingId: '4', startedAt: '2026-08-01T10:00:00Z', live: true },
  ];
  // Event 1 appears twice and its later row counts. Event 9 belongs to no listed meeting, and the
  // row without an event is left out.
  const rows = [
    { event: '9', seconds: 60 },
    { event: '1', seconds: 60 },
    { event: '', seconds: 60 },
    { event: '1', seconds: 3600 },
  ];
  const shown = usageRows({ totalSeconds: 0, meetings: 4, rows }, meetings);
  expect(shown.map(({ title, date, length }) => [title, date, length])).toEqual([
    ['Meeting 4', '1 Aug 2026', 'Being transcribed'],
    ['Meeting 3', '2 Jul 2026', 'Not recorded'],
    ['Cabinet', '1 Jan 2026', '1 h'],
    ['Meeting 2', 'long ago', 'Not recorded'],
    ['Meeting 9', '—', '1 min'],
  ]);
});
