import { expect, test } from 'vitest';
import { mayBeRemoved, type RemovalFacts } from './removalRule.ts';

const DAY = 24 * 60 * 60 * 1000;
const NOW = 1_790_000_000_000;

test.each<[string, boolean, Partial<RemovalFacts>]>([
  ['thirty days after its sound', true, {}],
  ['a millisecond before', false, { lastSoundAtClock: NOW - 30 * DAY + 1 }],
  ['sent ten days ago', false, { sent: true, sentAtClock: NOW - 10 * DAY }],
  ['sent, without sound', true, { sent: true, sentAtClock: NOW - 30 * DAY, lastSoundAtClock: 0 }],
  ['the clock set back', false, { nowClock: NOW - 60 * DAY }],
  ['neither sent nor clean', false, { notNeeded: false }],
  ['held', false, { held: true }],
  ['parts left out', false, { partsLeftOut: 1 }],
  ['never to be joined', false, { joinFailedForGood: true }],
  ['no meeting', false, { noMeeting: true }],
  ['not over', false, { over: false }],
  ['from before the job', false, { fromBeforeTheFinishingJob: true, setAside: true }],
  ['held, but off the list', true, { held: true, setAside: true, notNeeded: false }],
  ['never sent, off the list', true, { setAside: true, notNeeded: false, lastSoundAtClock: 0 }],
  ['of no known time', false, { setAside: true, lastSoundAtClock: 0, recordedAtClock: 0 }],
  ['without sound, on the list', false, { lastSoundAtClock: 0 }],
])('%s: %s', (_what, goes, changed) => {
  const clean: RemovalFacts = {
    over: true,
    joinFailedForGood: false,
    sent: false,
    notNeeded: true,
    held: false,
    setAside: false,
    partsLeftOut: 0,
    fromBeforeTheFinishingJob: false,
    noMeeting: false,
    lastSoundAtClock: NOW - 30 * DAY,
    sentAtClock: 0,
    recordedAtClock: NOW - 31 * DAY,
    nowClock: NOW,
  };
  expect(mayBeRemoved({ ...clean, ...changed })).toBe(goes);
});
