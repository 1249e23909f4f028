/*
 * Runs maySendNow through a table of cases. A row lists only the facts that differ from a base
 * case whose verdict is a plain send, and names the verdict it expects as one line of text. The
 * constants place the recording that vorbels shows before, at or after the start of the broadcast
 * in hand, and the notes say what has been answered or has arrived. maySendNow returns at the
 * first ground it meets, so a row must leave the earlier checks unmet to reach the one it tests.
 */
import { expect, test } from 'vitest';
import {
  CLEAN,
  factsOfAMeeting,
  HOUR,
  MINUTE,
  shown,
  STARTED,
  STOPPED,
} from '../../../testing/factsOfAMeeting.ts';
import { sendingNotesIn, type HoldsAnswered } from '../notes/sendingNotes.ts';
import { wowzaRecordingNoneShown, wowzaRecordingNotRead } from '../vorbels/wowzaRecording.ts';
import { maySendNow, type SendFacts } from './sendRule.ts';

/**
 * One millisecond short of ten minutes after the stop, Wowza's recording is still waited for. At
 * SOON + 1, which makes NONE, the wait is over and the verdict is send.
 */
const SOON = 10 * MINUTE - 1;
const NONE_YET = wowzaRecordingNoneShown(STOPPED + SOON);
const NONE = wowzaRecordingNoneShown(STOPPED + SOON + 1);
const STARTED_AGAIN = STARTED + HOUR / 2;
const BEFORE = STARTED - HOUR;
/**
 * Twelve hours back is enough for another day. BEFORE, one hour back, is held only as a device's
 * copy or as a broadcast this computer knows.
 */
const ANOTHER_DAY = STARTED - 12 * HOUR;
const AFTER = STARTED + HOUR + 5001;

/**
 * After a drop the broadcast counts from lastStartedAtMs, so a recording that began at STARTED
 * does not end the wait, and one that began at STARTED_AGAIN does.
 */
const beganAgain = factsOfAMeeting({
  evidence: { ...CLEAN, timesVorbelsDroppedTheMeeting: 1 },
  lastStartedAtMs: STARTED_AGAIN,
});
const recordedAgain = factsOfAMeeting({ laterRecordingOnThisDevice: true });
const imported = factsOfAMeeting({ made: 'imported', startedAtMs: 0, vorbelsHadTheStopAtClock: 0 });
const lastBroadcast = { startedAtMs: STARTED, overAtClock: STOPPED };
const nothingKept = sendingNotesIn({});
const arrived = { ...nothingKept, hasArrivedWhole: true };
/**
 * Without an answer for laterBroadcast the time of the release is the limit. One millisecond
 * before STARTED, it makes even a recording that began at STARTED a later one.
 */
const released = { ...nothingKept, releasedBy: { person: 1, name: 'A', atClock: STARTED - 1 } };
/**
 * Answers to laterBroadcast and meetingHasARecording are times, and something newer holds again:
 * with 5 answered, versions [5] send and [5, 6] hold. For recordingAtVorbelsNotDated it only
 * matters that there is an answer.
 */
const answered = (holdsAnswered: HoldsAnswered) => ({ ...nothingKept, holdsAnswered });

test.each<[string, string, Partial<SendFacts>]>([
  ["Wowza's recording is there", 'send', {}],
  ['there is none yet', 'wait wowzasRecording', { shown: NONE_YET }],
  ['there is none in ten minutes', 'send', { shown: NONE }],
  ['the first bytes are to go', 'send', { shown: NONE_YET, isForTheLastBytes: false }],
  ['Wowza got no sound', 'send', { shown: NONE_YET, wowzaGotSound: false }],
  [
    'one of two is there',
    'wait wowzasRecording',
    { its: beganAgain, shown: shown(STARTED, false, 0) },
  ],
  ['both are there', 'send', { its: beganAgain, shown: shown(STARTED_AGAIN, false, 0) }],

  ['vorbels is silent', 'wait whatTheMeetingHas', { shown: wowzaRecordingNotRead(STOPPED) }],
  ['no versions are told', 'wait itsVersions', { versionsMadeAtMs: null }],
  ['no control row is told', 'wait theControlRow', { its: imported, isOnAir: null }],

  ['a later one is here', 'hold laterBroadcast', { its: recordedAgain }],
  ['a later one is there', 'hold laterBroadcast', { shown: shown(AFTER) }],
  ['that is answered', 'send', { shown: shown(AFTER), kept: answered({ laterBroadcast: AFTER }) }],
  ['it began since', 'hold laterBroadcast', { kept: answered({ laterBroadcast: STARTED - 1 }) }],
  ['it began since another answer', 'hold laterBroadcast', { kept: released }],

  ['it has no date', 'hold recordingAtVorbelsNotDated', { shown: shown(0) }],
  ['that is too soon', 'wait recordingAtVorbelsNotDated', { shown: shown(0, false, SOON) }],
  ['it may be this one', 'send', { shown: shown(0), kept: arrived }],
  [
    'it is answered',
    'send',
    { shown: shown(0), kept: answered({ recordingAtVorbelsNotDated: 1 }) },
  ],

  ['it is of another day', 'hold meetingHasARecording', { shown: shown(ANOTHER_DAY) }],
  ['so it is, soon', 'wait meetingHasARecording', { shown: shown(ANOTHER_DAY, false, SOON) }],
  ["it is a device's, of before", 'hold meetingHasARecording', { shown: shown(BEFORE, true) }],
  ['it is of nobody knows what', 'send', { shown: shown(BEFORE) }],
  [
    'it is of an earlier one here',
    'hold meetingHasARecording',
    { shown: shown(BEFORE), startsOfBroadcastsHere: [BEFORE] },
  ],

  ['it was cut', 'hold meetingHasARecording true', { versionsMadeAtMs: [5], kept: arrived }],
  [
    'that is answered',
    'send',
    { versionsMadeAtMs: [5], kept: answered({ meetingHasARecording: 5 }) },
  ],
  [
    'it was cut since',
    'hold meetingHasARecording true',
    { versionsMadeAtMs: [5, 6], kept: answered({ meetingHasARecording: 5 }) },
  ],

  ['a file is for a meeting without one', 'send', { its: imported, shown: NONE }],
  ['a file is for a meeting with one', 'hold meetingHasARecording', { its: imported }],
  ['knowingly', 'send', { its: imported, kept: answered({ meetingHasARecording: 1 }) }],
  ['its meeting is on air', 'wait theBroadcast', { its: imported, isOnAir: true }],
  ['it is just over', 'wait theBroadcast', { its: imported, lastBroadcast, shown: NONE_YET }],
])('when %s: %s', (_when, verdict, changed) => {
  // The row's changes come last and replace whole fields, so a row that sets kept has to give
  // complete notes.
  const facts: SendFacts = {
    its: factsOfAMeeting(),
    kept: nothingKept,
    startsOfBroadcastsHere: [],
    wowzaGotSound: true,
    isForTheLastBytes: true,
    shown: shown(STARTED),
    versionsMadeAtMs: [],
    isOnAir: false,
    lastBroadcast: null,
    ...changed,
  };
  // The values join in the order in which the verdict was built: kind, reason, then isCut, which
  // is the closing "true" of a cut recording.
  expect(Object.values(maySendNow(facts)).join(' ')).toBe(verdict);
});
