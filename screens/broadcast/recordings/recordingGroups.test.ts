/*
 * Pins the order in which recordings and meetings are offered, with small made-up values whose
 * expected order can be worked out by hand.
 */
import { expect, test } from 'vitest';
import type { Recording } from '../../../protocol/finishProtocol.ts';
import type { Meeting } from '../../vorbels/meetings/meetings.ts';
import { recordingGroups, sortForChoosing } from './recordingGroups.ts';

/**
 * The cast lets the tests leave out the fields that the grouping doesn't read.
 */
function recording(id: string, meetingId: number, beganAt: number, meetingTitle: string | null) {
  return { id, council: 'northwick', meetingId, beganAt, meetingTitle } as Recording;
}

test('recordings are grouped by meeting, the latest first, and those without a meeting come last', () => {
  const recordings = [
    recording('old', 7, 10, 'Cabinet'),
    recording('new', 7, 20, null),
    recording('latest', 0, 40, null),
    recording('planning', 8, 30, null),
  ];
  const inOrder = (first: string | null) =>
    recordingGroups(recordings, first).map((group) => [
      group.name,
      ...group.recordings.map(({ id }) => id),
    ]);
  // Meeting 8 began last at 30, ahead of Cabinet's 20. The group without a meeting stays last
  // although its 40 is the latest. 'new' has no title, so its group takes the name from 'old'.
  expect(inOrder(null)).toEqual([
    ['Meeting 8', 'planning'],
    ['Cabinet', 'new', 'old'],
    ['No meeting chosen yet', 'latest'],
  ]);
  expect(inOrder('old')[0]).toEqual(['Cabinet', 'old', 'new']);
  // Being asked for outweighs the rule that puts this group last.
  expect(inOrder('latest')[0]).toEqual(['No meeting chosen yet', 'latest']);
});

test("the meetings of the recording's day are offered first", () => {
  const meetings = [
    ['2026-03-04', '18:00'],
    ['2026-03-05', '19:00'],
    ['2026-03-05', '09:00'],
    ['2026-03-09', '10:00'],
  ].map(([day, time]) => ({ day, time }) as Meeting);
  const times = (day: string | null) => sortForChoosing(meetings, day).map(({ time }) => time);
  expect(times('2026-03-05')).toEqual(['09:00', '19:00', '10:00', '18:00']);
  // With no day, none match, and the whole list runs from the latest to the earliest.
  expect(times(null)).toEqual(['10:00', '19:00', '09:00', '18:00']);
});
