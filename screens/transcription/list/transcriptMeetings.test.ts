import { expect, test } from 'vitest';
import { factsInWords, latestFirst, titleInWords, whenInWords } from './transcriptMeetings.ts';

const MEETING = {
  meetingId: '7',
  title: null,
  live: false,
  startedAt: '2026-11-02T18:30:00Z',
  lineCount: 1,
  summaryHeld: false,
};

test('the latest meeting comes first, and one whose time can not be read last', () => {
  const meetings = [
    { ...MEETING, meetingId: '1', startedAt: 'soon' },
    { ...MEETING, meetingId: '2', startedAt: '1762108200000' },
    MEETING,
    { ...MEETING, meetingId: '10' },
  ];
  expect(latestFirst(meetings).map(({ meetingId }) => meetingId)).toEqual(['10', '7', '2', '1']);
});

test('the list says of a meeting its title, its day, and what there is to read and hear', () => {
  expect([titleInWords(MEETING), whenInWords(MEETING)]).toEqual(['Meeting 7', '2 November 2026']);
  expect(whenInWords({ ...MEETING, startedAt: '99999999999999999' })).toBe('');
  expect(factsInWords(MEETING, new Set(['7']))).toBe('1 line, with a recording');
  expect(factsInWords({ ...MEETING, lineCount: 2 }, new Set())).toBe('2 lines, no recording yet');
  expect(factsInWords({ ...MEETING, live: true }, new Set())).toBe('On air now');
});
