import { expect, test } from 'vitest';
import { longDateInWords, meetingWhenInWords } from './days.ts';
import { clockDuration, durationWords, lengthInWords, shortLength, whenSaid } from './times.ts';

test.each([
  [-5, '0 seconds', '0:00', '0 s'],
  [59, '59 seconds', '0:59', '59 s'],
  [60, '1 minute', '1:00', '1 min'],
  [3599, '59 minutes', '59:59', '59 min'],
  [3600, '1 hour', '1:00:00', '1 h 00 min'],
  [3660, '1 hour 1 minute', '1:01:00', '1 h 01 min'],
])('%i seconds in words', (seconds, duration, clock, short) => {
  if (seconds >= 0) expect(durationWords(seconds)).toBe(duration);
  expect(clockDuration(seconds)).toBe(clock);
  expect(shortLength(seconds)).toBe(short);
});

test('a length to the second leaves out the units that are 0', () => {
  expect([0, 3609, 7260].map(lengthInWords)).toEqual([
    '0 seconds',
    '1 hour 9 seconds',
    '2 hours 1 minute',
  ]);
});

test("times are London's, in summer too, and midnight is 00", () => {
  const now = Date.parse('2026-07-02T10:00:00Z');
  expect(whenSaid(Date.parse('2026-07-01T23:05:00Z'), now)).toBe(' at 00:05');
  expect(whenSaid(Date.parse('2026-07-01T22:55:00Z'), now)).toBe(' on 1 July at 23:55');
  expect(whenSaid(now + 1, now)).toBe('');
  expect(whenSaid(0, now)).toBe('');
});

test("days are London's, whatever the device's own time zone is", () => {
  expect(longDateInWords('2026-11-01T23:30:00Z')).toBe('1 November 2026');
  expect(longDateInWords('2026-07-01T23:30:00Z')).toBe('2 July 2026');
  expect(longDateInWords('soon')).toBe('soon');
  expect(meetingWhenInWords({ day: '2026-11-01', time: '18:30' })).toBe('Sun 1 Nov 2026, 18:30');
});
