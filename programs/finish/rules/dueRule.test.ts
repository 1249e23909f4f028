import { expect, test } from 'vitest';
import type { ComputerEvidence } from '../../recordings/recordingNotes.ts';
import {
  CLEAN,
  factsOfAMeeting as facts,
  HOUR,
  MINUTE,
  PRESSED,
  shown,
  STARTED,
  STOPPED,
} from '../../../testing/factsOfAMeeting.ts';
import {
  wowzaRecordingNoneShown,
  wowzaRecordingNotRead,
  wowzaRecordingWithheld,
} from '../vorbels/wowzaRecording.ts';
import {
  decide,
  ranForMilliseconds,
  turnsOnTheRecording,
  wowzasMayStillCome,
  type DueVerdict,
  type RecordingFacts,
} from './dueRule.ts';

const noneShown = wowzaRecordingNoneShown(STOPPED + 11 * MINUTE);
const withEvidence = (changed: Partial<ComputerEvidence>) => ({
  evidence: { ...CLEAN, ...changed },
});
const leftOutSentToWowza = { partsLeftOut: 1, partsLeftOutSentToWowza: 1 };

const clean: DueVerdict = { kind: 'clean' };
const notYet: DueVerdict = { kind: 'notYet' };
const due = (...reasons: string[]) => ({ kind: 'due', reasons });
const held = (heldBecause: string) => ({ kind: 'held', heldBecause });

test.each<[string, Partial<RecordingFacts>, object]>([
  ['Wowza has it', { recording: shown(STARTED) }, clean],
  ['begun 5 s early', { recording: shown(STARTED - 5000) }, clean],
  ['begun 5 s late', { recording: shown(STARTED + 5000) }, clean],
  ['begun earlier', { recording: shown(STARTED - 5001) }, due('recordingBeganElsewhere')],
  ['begun later', { recording: shown(STARTED + 5001) }, due('recordingBeganElsewhere')],
  ["a device's copy", { recording: shown(STARTED, true) }, due('recordingBeganElsewhere')],
  [
    "a device's copy within ten minutes",
    { recording: shown(STARTED, true, MINUTE), nowClock: STOPPED + 10 * MINUTE - 1 },
    notYet,
  ],
  [
    'the end of the broadcast',
    { recording: shown(STARTED + HOUR + 5000) },
    due('recordingBeganElsewhere'),
  ],
  ['a later broadcast', { recording: shown(STARTED + HOUR + 5001) }, held('laterBroadcast')],
  ['asked a minute after', { recording: shown(STARTED, false, MINUTE) }, clean],
  ['asked too early', { recording: shown(STARTED, false, MINUTE - 1) }, notYet],
  ['not asked', {}, notYet],
  [
    'no answer',
    { recording: wowzaRecordingNotRead(STOPPED + HOUR), nowClock: STOPPED * 2 },
    notYet,
  ],
  [
    'withheld',
    { recording: wowzaRecordingWithheld(STOPPED + HOUR), nowClock: STOPPED * 2 },
    notYet,
  ],
  [
    'none in 10 min',
    { recording: noneShown, nowClock: STOPPED + 10 * MINUTE },
    due('noRecordingAtVorbels'),
  ],
  ['none yet', { recording: noneShown, nowClock: STOPPED + 10 * MINUTE - 1 }, notYet],
  ['undated', { recording: shown(0, false, 10 * MINUTE) }, held('recordingAtVorbelsNotDated')],
  ['undated, too soon', { recording: shown(0, false, 10 * MINUTE - 1) }, notYet],
  ['the clock set back', { nowClock: STOPPED - 1 }, due('clockSetBack')],

  ['the stop a minute after', { vorbelsHadTheStopAtClock: PRESSED + MINUTE }, notYet],
  [
    'a late stop',
    { vorbelsHadTheStopAtClock: PRESSED + MINUTE + 1 },
    due('stopReachedVorbelsLate'),
  ],
  ['a stop before its press', { vorbelsHadTheStopAtClock: PRESSED - 1 }, due('stopNotTimed')],
  ['no press', { stopPressedAtClock: 0 }, due('stopNotTimed')],
  ['no start', { startedAtMs: 0, recording: shown(STARTED) }, due('startNotKnown')],
  [
    'every trouble that the capture sees',
    withEvidence({
      linkLossesWhileLive: 1,
      framesNotSentWhileLive: 1,
      timesVorbelsDroppedTheMeeting: 1,
      wentOnAir: false,
      timesNotReachingAfterOnAir: 1,
      wowzaAnsweredTheStop: false,
    }),
    due(
      'connectionReplaced',
      'framesNotSent',
      'vorbelsDroppedTheMeeting',
      'neverOnAir',
      'notReachingAfterOnAir',
      'stopNotAnsweredByWowza',
    ),
  ],
  [
    'a meeting nobody stopped',
    {
      abandoned: true,
      partsLeftOut: 1,
      parts: 0,
      evidence: null,
      stopPressedAtClock: 0,
      startedAtMs: 0,
    },
    due('abandoned', 'partsLeftOut', 'notOnePart', 'notSeenWhole', 'stopNotTimed', 'startNotKnown'),
  ],
  ['trouble, the clock set back', { parts: 2, nowClock: STOPPED - 1 }, due('notOnePart')],

  ['parts left out, Wowza asked', leftOutSentToWowza, notYet],
  [
    'parts left out that Wowza has',
    { ...leftOutSentToWowza, recording: shown(STARTED) },
    held('partsLeftOutWowzaHasIt'),
  ],
  [
    'parts left out that it lacks',
    { ...leftOutSentToWowza, recording: noneShown },
    due('partsLeftOut'),
  ],
  [
    'parts left out, no start',
    { ...leftOutSentToWowza, startedAtMs: 0 },
    due('partsLeftOut', 'startNotKnown'),
  ],

  // An hour live allows 41,000 ms: 3,558,997 ms of sound are 3 ms too few.
  ['frames enough', withEvidence({ framesRecorded: 166_829 }), notYet],
  ['a frame too few', withEvidence({ framesRecorded: 166_828 }), held('copyShort')],
  // The hundredth of the live time is cut to whole milliseconds: both allow 5050 ms.
  ['short by 5050 ms', withEvidence({ liveMilliseconds: 5050, framesRecorded: 0 }), notYet],
  [
    'short by 5051 ms',
    withEvidence({ liveMilliseconds: 5051, framesRecorded: 0 }),
    held('copyShort'),
  ],
  ['a part that failed', withEvidence({ partFailed: true }), held('copyShort')],
  [
    'a part that failed, where Wowza lacks more frames',
    withEvidence({ partFailed: true, framesNotSentWhileLive: 10 }),
    held('copyShort'),
  ],
  [
    'sound missing, and nobody counted it',
    { lacksSoundThatWowzaGot: true, evidence: null },
    held('copyShort'),
  ],
  ['a rate of no recording', { ...withEvidence({ framesRecorded: 0 }), sampleRate: 0 }, notYet],

  ['imported', { made: 'imported', parts: 0, evidence: null }, due('sentByHand')],
  ['without Ondraval', { made: 'recordedWithoutOndraval' }, due('recordedWithoutOndraval')],
  [
    'imported, a later one here',
    { made: 'imported', laterRecordingOnThisDevice: true },
    held('laterBroadcast'),
  ],
  [
    'trouble, a later one here',
    { parts: 2, laterRecordingOnThisDevice: true },
    held('laterBroadcast'),
  ],
])('%s', (_what, changed, verdict) => {
  expect(decide(facts(changed))).toEqual(verdict);
});

test.each<[boolean, Partial<RecordingFacts>]>([
  [true, {}],
  [true, { nowClock: STOPPED }],
  [false, { nowClock: STOPPED - 1 }],
  [false, { parts: 2 }],
  [true, { parts: 2, ...leftOutSentToWowza }],
  [false, { laterRecordingOnThisDevice: true }],
  [false, { made: 'recordedWithoutOndraval' }],
])('vorbels is asked first only where its answer counts: %s for %o', (isSo, changed) => {
  expect(turnsOnTheRecording(facts(changed))).toBe(isSo);
});

test('without the capture, the sound says how long a broadcast ran', () => {
  const withoutEvidence = facts({ evidence: null, lastSoundAtClock: PRESSED + 5 });
  expect(ranForMilliseconds(withoutEvidence)).toBe(HOUR + 5);
  expect(ranForMilliseconds({ ...withoutEvidence, lastSoundAtClock: PRESSED - HOUR - 1 })).toBe(-1);
  expect(ranForMilliseconds({ ...withoutEvidence, firstPartBeganAtClock: 0 })).toBe(-1);
});

test.each([
  [true, 0, STOPPED],
  [false, -1, STOPPED],
  [false, 0, 0],
])('it may still come (%s), asked %i ms after a stop at %i', (mayCome, askedAfter, overAtClock) => {
  const noDate = shown(0, false, askedAfter);
  expect(wowzasMayStillCome(noDate, { startedAtMs: STARTED, overAtClock })).toBe(mayCome);
});
