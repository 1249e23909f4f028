import { expect, test } from 'vitest';
import { controlRowIn, isLiveFor, isStreamingMeeting, preparedMeetingId } from './controlRow.ts';

const NOTHING_ELSE = { meetingId: null, lastMeetingId: null, public: true, startedAtMs: null };
const row = (ctrl: object) => controlRowIn({ ctrl: { action: 'streaming', ...ctrl } });

test.each<[object, object]>([
  [{}, {}],
  [
    { eventid: 42, lastbroadcasteventid: 41 },
    { meetingId: 42, lastMeetingId: 41 },
  ],
  // A meeting that was named in text counted as another one, and its stop was never sent.
  [
    { eventid: '42', startedatms: '1700000000000' },
    { meetingId: 42, startedAtMs: 1700000000000 },
  ],
  [
    { eventid: ' 4.2e1', lastbroadcasteventid: '42.0' },
    { meetingId: 42, lastMeetingId: 42 },
  ],
  [{ eventid: 0, lastbroadcasteventid: 42 }, { lastMeetingId: 42 }],
  ...['soon', '1.5', -5, 0, true, null].map(
    (odd) => [{ startedatms: odd }, {}] as [object, object],
  ),
  ...['0', 0, false].map((no) => [{ public: no }, { public: false }] as [object, object]),
  ...['', null, 'no'].map((odd) => [{ public: odd }, {}] as [object, object]),
])('reads the row %j', (ctrl, expected) => {
  expect(row(ctrl)).toEqual({ action: 'streaming', ...NOTHING_ELSE, ...expected });
});

test.each([
  [],
  { action: null },
  { action: 5 },
  { action: 'streaming', eventid: 'abc' },
  { action: 'streaming', eventid: true },
  { action: 'streaming', eventid: '12.5' },
  { action: 'streaming', lastbroadcasteventid: '1e400' },
])('takes %j for no row', (ctrl) => {
  expect(controlRowIn({ ctrl })).toBeNull();
});

test('a row is for the meeting that it names, or failing that for the last one', () => {
  const about42 = { action: 'paused', ...NOTHING_ELSE, lastMeetingId: 42 };
  expect(isLiveFor(about42, 42)).toBe(true);
  expect(isStreamingMeeting(about42, 42)).toBe(false);
  expect(isStreamingMeeting({ ...about42, action: 'streaming' }, 42)).toBe(true);
  expect(isLiveFor({ ...about42, meetingId: 41 }, 42)).toBe(false);
  const offline = { ...about42, action: 'offline' };
  expect([isLiveFor(offline, 42), preparedMeetingId(offline)]).toEqual([false, null]);
  expect(preparedMeetingId({ ...offline, meetingId: 41 })).toBe(41);
});
