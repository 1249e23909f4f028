/*
 * Feeds status and body text to the two parsers and checks when they give a record, when they give
 * null, and which meeting a control row belongs to. The helpers wrap a case in an otherwise good
 * answer, so one value at a time is under test. Expected objects name only the fields that matter
 * to the case.
 */
import { expect, test } from 'vitest';
import { isForMeeting, parseControlRow, parseStreamAnswer } from './vorbelsAnswers.ts';

const OK = 200;
const row = (ctrl: unknown, success: unknown = 1) =>
  parseControlRow(OK, JSON.stringify({ success, ctrl }));
const stream = (answer: object) =>
  parseStreamAnswer(OK, JSON.stringify({ success: 1, state: 'live', ...answer }));

// The value is cut toward zero before it is compared with 1, so 1.9 counts and 2 does not. '0x1'
// and '1,0' fail the pattern for numbers written as text.
test.each([
  ...[1, 1.9, '1', ' 1.0 ', '1e0', '+1', '1.'].map((success) => [success, true] as const),
  ...[2, true, 'true', 'one', '0x1', '1,0', '', null].map((no) => [no, false] as const),
])('success given as %o counts: %o', (success, counts) => {
  expect(row({ action: 'streaming' }, success) !== null).toBe(counts);
});

test.each([
  [{}, { eventId: null, lastBroadcastEventId: null, startedAtMs: 0 }],
  [
    { eventid: '42', startedatms: '1700000000000' },
    { eventId: 42, startedAtMs: 1700000000000 },
  ],
  [
    { eventid: '4.2e1', startedatms: 1.5 },
    { eventId: 42, startedAtMs: 1 },
  ],
  [
    { eventid: '-0.5', startedatms: 'abc' },
    { eventId: 0, startedAtMs: 0 },
  ],
  [
    { eventid: '.5', startedatms: -5 },
    { eventId: 0, startedAtMs: 0 },
  ],
  [
    { action: 5, startedatms: true },
    { action: '5', startedAtMs: 0 },
  ],
])('reads the row %o', (ctrl, expected) => {
  expect(row({ action: 'streaming', ...ctrl })).toMatchObject(expected);
});

// A meeting number of the wrong kind voids the row, whereas a start time of the wrong kind merely
// becomes 0. '1e400' passes the text pattern but overflows to Infinity, which is refused. The case
// [[]] is spread into arguments, so the test gets an empty list.
test.each([
  [[]],
  null,
  { action: null },
  { action: 'streaming', eventid: 'abc' },
  { action: 'streaming', eventid: true },
  { action: 'streaming', lastbroadcasteventid: '1e400' },
])('reads nothing of the row %o', (ctrl) => {
  expect(row(ctrl)).toBeNull();
});

test.each([
  [{}, { state: 'live', checkedAt: null, bytesInRate: null, pushConnected: null }],
  [
    { ingest: { bytesInRate: '12.9' }, push: { connected: 'TRUE' } },
    { bytesInRate: 12, pushConnected: true },
  ],
  [
    { ingest: 7, push: [], checkedAt: 12 },
    { bytesInRate: null, pushConnected: null, checkedAt: '12' },
  ],
  [{ ingest: { bytesInRate: true } }, null],
  [{ push: { connected: 'yes' } }, null],
  [{ push: { connected: 1 } }, null],
  [{ push: { connected: ' true' } }, null],
  [{ state: null }, null],
])('reads of the stream %o: %o', (answer, expected) => {
  if (expected) expect(stream(answer)).toMatchObject(expected);
  else expect(stream(answer)).toBeNull();
});

test('reads nothing of a body that is none, or of another status', () => {
  const good = JSON.stringify({ success: 1, state: 'live', ctrl: { action: 'streaming' } });
  // The status is checked before the body is parsed, so 204 voids even the good body; '[]' and
  // 'null' parse, but are no record.
  for (const [status, body] of [
    [204, good],
    [0, ''],
    [OK, '[]'],
    [OK, 'null'],
    [OK, '<html>'],
  ] as const) {
    expect(parseControlRow(status, body)).toBeNull();
    expect(parseStreamAnswer(status, body)).toBeNull();
  }
});

test('a row is for the meeting that it names, or failing that for the last one', () => {
  // Without an eventid the row falls back on 42; with eventid 41 that number wins, and 42 no
  // longer matches.
  const about42 = { action: 'streaming', lastbroadcasteventid: 42 };
  expect(isForMeeting(row(about42)!, 42)).toBe(true);
  expect(isForMeeting(row({ ...about42, eventid: 41 })!, 42)).toBe(false);
});

test('no answer is more than this process can read, however deep it is', () => {
  const deep = '['.repeat(30_000) + ']'.repeat(30_000);
  const answer = `{"success":1,"state":${deep},"ctrl":{"action":${deep}}}`;
  expect(parseStreamAnswer(OK, answer)).toBeNull();
  expect(parseControlRow(OK, answer)).toBeNull();
});
