/*
 * Checks, table by table, how vorbels's raw answers become the finishing's own values, and how a
 * control row is matched with a recording's broadcast. Each row pairs an input with the value
 * expected, and unreadable input must give a value too, never an error.
 */
import { expect, test } from 'vitest';
import {
  isAt,
  parseRecordingAnswer,
  parseSignedInAnswer,
  parseStopAnswer,
  parseVersionsAnswer,
  showsOf,
} from './finishingAnswers.ts';
import {
  wowzaRecordingNoneShown,
  wowzaRecordingNotRead,
  wowzaRecordingShown,
  wowzaRecordingWithheld,
} from './wowzaRecording.ts';

/**
 * The body is text, as a reader gets it. A row can spread this and put another status over it.
 */
const ok = (answer: unknown) => ({ status: 200, body: JSON.stringify(answer) });

// Every row is compared with meeting 7, begun at 5. A row that names no meeting can still match by
// its start, and a start of 0 counts as not known.
test.each([
  ['offline', 7, 5, 'nothingOnAir'],
  ['streaming', 8, 5, 'anotherMeetingOnAir'],
  ['streaming', 7, 5, 'thisBroadcastOnAir'],
  ['paused', null, 5, 'thisBroadcastOnAir'],
  ['streaming', 7, 6, 'aBroadcastNotKnownToBeThisOne'],
  ['streaming', null, 0, 'aBroadcastNotKnownToBeThisOne'],
])('a row of %s, meeting %s, begun at %s is %s', (action, meetingId, startedAtMs, shows) => {
  const row = { action, meetingId, lastMeetingId: null, public: true, startedAtMs };
  expect(showsOf(row, 7, 5)).toBe(shows);
  // Nobody knows when the recording's broadcast began.
  if (shows === 'thisBroadcastOnAir') {
    // Two starts that are not known must not pass for the same start.
    expect(showsOf({ ...row, startedAtMs: null }, 7, 0)).toBe('aBroadcastNotKnownToBeThisOne');
  }
});

// One letter decides the first two rows: "Events Not Found" means that there is no recording,
// while "Event Not Found" leaves it unread. A null time becomes 0, but a time that is no number
// spoils the whole answer. A path that is no text does not.
test.each([
  [ok({ success: 0, message: 'Events Not Found' }), wowzaRecordingNoneShown(9)],
  [ok({ success: 0, message: 'Event Not Found' }), wowzaRecordingNotRead(9)],
  [ok({ success: 1 }), wowzaRecordingNotRead(9)],
  [ok({ success: 1, event: { withheld: '1', assetid: 4 } }), wowzaRecordingWithheld(9)],
  [ok({ success: 1, event: { path: 'a-app_b' } }), wowzaRecordingNoneShown(9)],
  [
    ok({ success: 1, event: { assetid: 4, path: 'a-app_b', recordedatms: null } }),
    wowzaRecordingShown(9, 0, true),
  ],
  [ok({ success: 1, event: { assetid: 4, path: 5, recordedatms: 6 } }), wowzaRecordingShown(9, 6)],
  [ok({ success: 1, event: { assetid: 4, recordedatms: 'soon' } }), wowzaRecordingNotRead(9)],
  [{ status: 401, body: '' }, wowzaRecordingNotRead(9)],
])('reads the recording in %j', (raw, recording) => {
  expect(parseRecordingAnswer(raw, 9)).toEqual(recording);
});

/**
 * The first was made by nobody and is dropped, Ann's gives 5, and Ben's has no time and gives 0:
 * hence [5, 0].
 */
const VERSIONS = [{ madeBy: null }, { madeBy: 'Ann', madeAtMs: 5 }, { madeBy: 'Ben' }];

// An empty list says that no versions exist; null says that nothing is known, or that a version is
// being made just now.
test.each([
  [ok({ success: 1, versions: VERSIONS, busy: null }), [5, 0]],
  [ok({ success: 1, versions: VERSIONS, busy: { kind: 'trim' } }), null],
  [ok({ success: 1, versions: VERSIONS, busy: { kind: 'keyframes' } }), [5, 0]],
  [ok({ success: 1, recordingAvailable: false }), []],
  [ok({ success: 1 }), null],
  [ok({ success: 0, versions: [] }), null],
])('reads when people made versions from %j', (raw, madeAtMs) => {
  expect(parseVersionsAnswer(raw)).toEqual(madeAtMs);
});

// One bad field is enough: a person of 0 or a council that is no text makes the whole answer count
// as not said, and no half of it is kept.
test.each([
  [{ status: 401, body: 'x' }, 'ended'],
  [{ status: 0, body: '' }, 'notSaid'],
  [ok({ success: 0, person: { id: 3 }, account: { uid: 'northby' } }), 'notSaid'],
  [ok({ success: 1, person: { id: 0 }, account: { uid: 'northby' } }), 'notSaid'],
  [ok({ success: 1, person: { id: 3 }, account: { uid: 5 } }), 'notSaid'],
  [ok({ success: 1, person: { id: 3 }, account: { uid: 'northby' } }), 'signedIn'],
])('reads who is signed in from %j', (raw, kind) => {
  const answer = parseSignedInAnswer(raw);
  const isSignedIn = kind === 'signedIn';
  expect(answer).toEqual({
    kind,
    person: isSignedIn ? 3 : 0,
    council: isSignedIn ? 'northby' : null,
  });
  expect(isAt(answer, 'northby')).toBe(isSignedIn);
  expect(isAt(answer, 'southby')).toBe(false);
});

// Here "Event Not Found" does have a meaning, unlike in the answer about a recording. In the last
// row the status of 500 outweighs a body that says success.
test.each([
  [ok({ success: 1 }), 'stopped'],
  [ok({ success: 0, message: 'Account Not Found' }), 'sessionEnded'],
  [ok({ success: 0, message: 'Event Not Found' }), 'meetingUnknown'],
  [ok({ success: 0, message: 'Broadcast Not Running' }), 'notSaid'],
  [{ status: 401, body: '' }, 'sessionEnded'],
  [{ ...ok({ success: 1 }), status: 500 }, 'notSaid'],
])('reads the answer to a stop from %j', (raw, word) => {
  expect(parseStopAnswer(raw)).toBe(word);
});
