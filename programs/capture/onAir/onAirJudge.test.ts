/*
 * Checks the word given for a live meeting by changing a few facts at a time in a meeting where
 * all is well. Each row is judged twice, just past the starting allowance and at its last
 * millisecond, since many of the words turn into "starting" while the meeting is new.
 */
import { expect, test } from 'vitest';
import { judgeOnAir, type OnAirFacts } from './onAirJudge.ts';

const ANSWER = { state: 'live', checkedAt: 'x', bytesInRate: 5000, pushConnected: true };
/**
 * Connected for 30,000 ms, so the 20,000 ms of settling are over and a rate of 0 or a push that is
 * down counts, unless a row sets a shorter time.
 */
const ON_AIR: OnAirFacts = {
  vorbelsStillHasTheMeeting: true,
  pausedOnThisDevice: false,
  millisecondsSinceGoLive: 60_000,
  connectedToWowza: true,
  connectionNeitherUpNorFailedYet: false,
  millisecondsConnected: 30_000,
  lastAnswer: ANSWER,
  millisecondsSinceLastAnswer: 1000,
};
/**
 * Both facts are needed for "starting": with only connectedToWowza false, the connection counts as
 * lost, and the word is "notReaching" even just after the start.
 */
const FIRST_TRY = { connectedToWowza: false, connectionNeitherUpNorFailedYet: true };
const NOTHING_ARRIVES = { lastAnswer: { ...ANSWER, bytesInRate: 0 } };
const PUSH_IS_DOWN = { lastAnswer: { ...ANSWER, pushConnected: false } };
const INTERRUPTED = { lastAnswer: { ...ANSWER, state: 'interrupted' } };

/** The word once the meeting has been live for a while, and the word when it has just started. */
test.each<[string, Partial<OnAirFacts>, string, string]>([
  ['all is well', {}, 'onAir', 'onAir'],
  ['the push is not known', { lastAnswer: { ...ANSWER, pushConnected: null } }, 'onAir', 'onAir'],
  ['an answer is just fresh', { millisecondsSinceLastAnswer: 8000 }, 'onAir', 'onAir'],
  ['an answer is stale', { millisecondsSinceLastAnswer: 8001 }, 'notConfirmed', 'starting'],
  ['no answer came', { lastAnswer: null }, 'notConfirmed', 'starting'],
  ['no figures came', { lastAnswer: { ...ANSWER, bytesInRate: null } }, 'notConfirmed', 'starting'],
  ['paused', { ...FIRST_TRY, pausedOnThisDevice: true }, 'paused', 'paused'],
  [
    'dropped',
    { pausedOnThisDevice: true, vorbelsStillHasTheMeeting: false },
    'noLongerLive',
    'noLongerLive',
  ],
  ['not connected yet', FIRST_TRY, 'notReaching', 'starting'],
  ['the connection is lost', { connectedToWowza: false }, 'notReaching', 'notReaching'],
  ['nothing arrives', NOTHING_ARRIVES, 'notReaching', 'notReaching'],
  ['the push is down', PUSH_IS_DOWN, 'notReachingListeners', 'starting'],
  ['interrupted', INTERRUPTED, 'notConfirmed', 'starting'],
  [
    'nothing arrives yet',
    { ...NOTHING_ARRIVES, millisecondsConnected: 20_000 },
    'notConfirmed',
    'starting',
  ],
  [
    'the push is not up yet',
    { ...PUSH_IS_DOWN, millisecondsConnected: 20_000 },
    'notConfirmed',
    'starting',
  ],
])('%s', (_, facts, later, justStarted) => {
  // The allowance includes its limit, so 20,001 is past it and 20,000 is still within. The row's
  // facts are spread last, so that they win over the healthy ones.
  expect(judgeOnAir({ ...ON_AIR, millisecondsSinceGoLive: 20_001, ...facts })).toBe(later);
  expect(judgeOnAir({ ...ON_AIR, millisecondsSinceGoLive: 20_000, ...facts })).toBe(justStarted);
});
