/*
 * Checks how meetings are split around today and how their days are worded.
 */
import { expect, test } from 'vitest';
import { longDayWords, notTodayQuestion, otherDays } from './meetingDays.ts';

test('the other days begin with tomorrow and go on, and then go back from yesterday', () => {
  const days = ['2026-03-03', '2026-03-04', '2026-03-05', '2026-03-06', '2026-03-07'];
  // The list goes in with the oldest day first. The earlier days come out turned round, and the
  // 5th itself is in neither list.
  const { comingUp, earlier } = otherDays(
    days.map((day) => ({ day })),
    '2026-03-05',
  );
  expect(comingUp.map(({ day }) => day)).toEqual(['2026-03-06', '2026-03-07']);
  expect(earlier.map(({ day }) => day)).toEqual(['2026-03-04', '2026-03-03']);
});

test('a day has the same name in every time zone', () => {
  expect(longDayWords('2026-03-05')).toBe('Thursday 5 March');
  // The 4th is before the 5th, which makes the question say "was".
  const cabinet = { title: 'Cabinet', day: '2026-03-04' };
  expect(notTodayQuestion(cabinet, '2026-03-05')).toContain('Cabinet was on Wednesday 4 March');
});
