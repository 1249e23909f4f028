/*
 * Checks the pure functions that turn raw data into figures and words, and then the controller
 * that reads four figures side by side. The first tests feed in irregular rows and compare the
 * cleaned result. The last one uses readings that succeed or fail on purpose and looks at the
 * state that is left.
 */
import { expect, test, vi } from 'vitest';
import { TranscriptionError } from '../../transcription/client/transcriptionError.ts';
import { VorbelsError } from '../../vorbels/client/vorbelsError.ts';
import {
  statisticsYears,
  viewerRowsFrom,
  viewerYearFrom,
} from '../../vorbels/figures/liveViewers.ts';
import { createStatistics } from './statistics.ts';
import { shortDateInWords } from '../../words/days.ts';
import { durationInWords, londonDayInWords } from './statisticsWords.ts';
import { filesFrom } from '../../vorbels/figures/usage.ts';

test('a year of viewers, in every form that its file has had', () => {
  // The last two entries have no date and are dropped. The viewers of -3 and "many" become 0,
  // while the text "12" counts as a number.
  const days = viewerRowsFrom([
    { date: '2026-03-05', viewers: '12' },
    { stream_target: { timestamp: '2026-01-08', viewers: 12 } },
    { date: '2026-02-03', viewers: -3 },
    { date: '2026-02-04', viewers: 'many' },
    { viewers: 5 },
    null,
  ]);
  // Four days remain, in order of date: January, the two in February, then March.
  expect(days.map(({ viewers }) => viewers)).toEqual([12, 0, 0, 12]);
  // Two days tie at 12 and the earlier one is the peak. The average is 24 / 2 = 12, as the two
  // days with 0 viewers do not count as active.
  expect(viewerYearFrom(2026, days)).toMatchObject({
    peak: { date: '2026-01-08' },
    total: 24,
    activeDays: 2,
    averageOnActiveDays: 12,
  });
  // Something other than a list gives no rows, and a year without rows is null.
  expect(viewerYearFrom(2026, viewerRowsFrom({}))).toBeNull();
  expect(statisticsYears(Date.parse('2026-06-01'))).toEqual([2026, 2025, 2024, 2023, 2022]);
});

test("the council's files, without its folder, the newest first", () => {
  // The entry for the folder itself disappears. A key outside the folder keeps its full path, and
  // the file without a date comes last.
  const files = filesFrom('ferncombe', [
    { Key: 'ferncombe/' },
    { Key: 'ferncombe/old.mp4', Size: '10', LastModified: '2025-01-01' },
    { Key: 'elsewhere/undated.mp4' },
    { Key: 'ferncombe/new.mp4', Size: 20, LastModified: '2026-01-01' },
  ]);
  expect(files.map(({ name, size }) => [name, size])).toEqual([
    ['new.mp4', 20],
    ['old.mp4', 10],
    ['elsewhere/undated.mp4', null],
  ]);
});

test('lengths and days in words', () => {
  // Minutes are rounded first: 29 seconds round to 0, 90 to 2, and 5430 are 90.5 minutes, so 91,
  // which is 1 h 31 min.
  expect([29, 90, 3600, 5430].map(durationInWords)).toEqual([
    'Under a minute',
    '2 min',
    '1 h',
    '1 h 31 min',
  ]);
  expect(shortDateInWords('2026-11-02')).toBe('2 Nov 2026');
  // In July London is an hour ahead of UTC, so 23:30 is already half past midnight on the next
  // day.
  expect(londonDayInWords('2026-07-01T23:30:00Z')).toBe('2 Jul 2026');
  expect(shortDateInWords('soon')).toBe('soon');
});

/**
 * Used for two of the figures, so that two failures compete to ask for the session check.
 */
const refused = () => Promise.reject(new VorbelsError(401, 'Signed out'));

test('one figure that fails leaves the others, and the session is checked only once', async () => {
  const checkSession = vi.fn();
  const { state } = createStatistics({
    read: {
      viewers: async () => [],
      usage: refused,
      transcripts: () => Promise.reject(new TranscriptionError(503, 'Not just now.')),
      files: refused,
    },
    checkSession,
  });
  // The readings settle later than the call that starts them, so the test waits for the last one
  // started before it looks at the rest.
  await vi.waitFor(() => expect(state().files.read).toBe('failed'));
  expect(state()).toMatchObject({
    viewers: { read: 'loaded' },
    usage: { message: 'Ondraval did not accept that, so it was not done. Try again.' },
    transcripts: { message: 'Not just now.' },
  });
  // Two figures were refused with 401, yet there is one call.
  expect(checkSession.mock.calls).toEqual([
    ['If you were looking at Statistics, open it again to see them.'],
  ]);
});
