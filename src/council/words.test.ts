import { expect, test } from 'vitest';
import { platformInWords, roleInWords } from './words.ts';
import { longDateInWords, meetingWhenInWords } from '../words/days.ts';

test('days as they are said, whatever the device takes for midnight', () => {
  expect(longDateInWords('2026-11-01T23:30:00Z')).toBe('1 November 2026');
  expect(longDateInWords('2026-07-01T23:30:00Z')).toBe('2 July 2026');
  expect(longDateInWords('soon')).toBe('soon');
  expect(meetingWhenInWords({ day: '2026-11-01', time: '18:30' })).toBe('Sun 1 Nov 2026, 18:30');
});

test('a word that is new to this version is shown as it came', () => {
  expect([roleInWords('admin'), roleInWords('clerk'), platformInWords('ios')]).toEqual([
    'Admin',
    'clerk',
    'iPad or iPhone',
  ]);
});
