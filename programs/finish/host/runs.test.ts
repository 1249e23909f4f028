/*
 * Checks when runs begin, what is told of them and how a send is cut, using made-up runs that do
 * nothing but note what is asked of them. A test begins a run, reports its send through sendIs,
 * ends it with ends and moves the time with passes. Messages, log lines and the order of begun,
 * cut and stopped are then compared. Both helpers settle before they return, since the runs go on
 * in promise callbacks.
 */
import { expect, test } from 'vitest';
import { createHandTimers } from '../../../testing/handTimers.ts';
import type { RunResult } from '../rules/finishQueue.ts';
import { createRuns } from './runs.ts';

/**
 * Resolves after the promise callbacks that are already waiting, and those they set off, have run.
 */
const settle = () => new Promise((resolve) => setImmediate(resolve));

/** Runs that end when the test says so, and as it says. */
function aBench() {
  const timers = createHandTimers();
  const told: unknown[] = [];
  const lines: string[] = [];
  const done: string[] = [];
  // Replaced as each run begins, so ends resolves the latest one. Called before any run has begun,
  // ends would resolve a promise that nobody waits for.
  let running = Promise.withResolvers<RunResult>();
  let nothingDueIsLeft = false;
  const runs = createRuns({
    makeARun: async () => ({
      run() {
        done.push('begun');
        running = Promise.withResolvers();
        return running.promise;
      },
      leftNothingDueToComeBackTo: () => nothingDueIsLeft,
      cutTheSend: () => void done.push('cut'),
      stopNow: () => void done.push('stopped'),
    }),
    lineIsTheMeetings: () => false,
    clock: timers.now,
    log: (line) => void lines.push(line),
    tell: (message) => void told.push(message),
    timers,
  });

  const passes = async (milliseconds: number) => {
    timers.pass(milliseconds);
    await settle();
  };
  /** The run at work, with something left to come back for. */
  const ends = async ({ nothingDue = false } = {}) => {
    nothingDueIsLeft = nothingDue;
    running.resolve('comeBack');
    await settle();
  };
  return {
    runs,
    lines,
    passes,
    ends,
    told: () => told.splice(0),
    done: () => done.splice(0),
  };
}

const GOING = { kind: 'sending', going: true };
const NOT_GOING = { kind: 'sending', going: false };
const OWED = { kind: 'runToComeBackFor', owed: true };
const NOT_OWED = { kind: 'runToComeBackFor', owed: false };

test('a run is owed for what is due until the next one is more than a minute away', async () => {
  const { runs, passes, told, lines, ends } = aBench();
  runs.begin();
  await settle();
  runs.sendIs(true);
  runs.sendIs(false);
  await ends();
  // The run was owed from its beginning, before any send. Its end tells nothing new, as the
  // come-back after 30 s is near enough to keep it owed.
  expect(told()).toEqual([OWED, GOING, NOT_GOING]);
  await passes(30_000);
  await ends();
  expect(told()).toEqual([]);
  // The third run begins after exactly 60 s, which is not more than a minute, so the second end
  // told nothing. The third makes the wait 90 s, and the run is no longer owed.
  await passes(60_000);
  await ends();
  expect(told()).toEqual([NOT_OWED]);
  expect(lines).toEqual([
    'finishing: the next run is 90 s away, more than a minute, so a window closed on Windows no longer keeps the app open for it: it goes at a later run, or the next time Ondraval is opened',
  ]);
});

test('no run is owed once nothing that is left is due', async () => {
  const { runs, told, ends } = aBench();
  runs.begin();
  await settle();
  runs.sendIs(true);
  runs.sendIs(false);
  await ends({ nothingDue: true });
  expect(told()).toEqual([OWED, GOING, NOT_GOING, NOT_OWED]);
});

test('a cut is said once, ends the going bytes at once, and keeps a run owed', async () => {
  const { runs, passes, told, lines, done, ends } = aBench();
  runs.begin();
  await settle();
  // This is the third run in a row that leaves work. The next wait is longer than a minute, and
  // would by itself keep no run owed.
  for (const wait of [30_000, 60_000]) {
    await ends();
    await passes(wait);
  }
  runs.sendIs(true);
  runs.cutTheSend('of a test');
  runs.cutTheSend('of another');
  // The first cut already tells that nothing is going, without waiting for the run to confirm it.
  // The second adds neither a message nor a log line.
  expect(told()).toEqual([OWED, GOING, NOT_GOING]);
  expect(lines).toEqual(['finishing: the send in hand is cut, as of a test']);
  runs.sendIs(false);
  await ends();
  expect(told()).toEqual([]);
  // Both cuts reach the run, although only the first was told and logged.
  expect(done()).toEqual(['begun', 'begun', 'begun', 'cut', 'cut']);
});

test('a stop that vorbels may need waits for no send', async () => {
  const { runs, lines, done, ends } = aBench();
  runs.begin();
  await settle();
  runs.sendIs(true);
  runs.askForAStop('finish');
  expect(lines).toEqual([expect.stringMatching(/^finishing: the send in hand is cut, as vorbels/)]);
  await ends();
  // The new run begins as soon as the stopped one has ended, with no time passed by the timers.
  expect(done()).toEqual(['begun', 'stopped', 'begun']);
});

test('a quit stops the run at work, and a new one waits for its end once the quit is given up', async () => {
  const { runs, passes, told, done, ends } = aBench();
  runs.begin();
  await settle();
  runs.sendIs(true);
  runs.quit();
  expect(told()).toEqual([OWED, GOING, NOT_GOING, NOT_OWED]);
  // Asked for during a quit, so it begins nothing.
  runs.ask('released');
  const givenUp = runs.quitGivenUp();
  await settle();
  // The quit has been given up, but the old run has not ended, so no second one may begin beside
  // it.
  expect(done()).toEqual(['begun', 'stopped']);
  runs.sendIs(false);
  await ends();
  await givenUp;
  await settle();
  expect(done()).toEqual(['begun']);

  // The last call counts: a quit that comes back during the wait is a quit.
  runs.quit();
  const givenUpAgain = runs.quitGivenUp();
  runs.quit();
  await ends();
  await givenUpAgain;
  // An hour is let pass to show that no timer left over begins a run after the second quit.
  await passes(3_600_000);
  expect(done()).toEqual(['stopped', 'stopped']);
});

test('a quit before the set-up keeps any run from beginning', async () => {
  const { runs, done } = aBench();
  // The quit comes first, so begin starts nothing here. It is not lost: giving up the quit begins
  // the run.
  runs.quit();
  runs.begin();
  await settle();
  expect(done()).toEqual([]);
  await runs.quitGivenUp();
  await settle();
  expect(done()).toEqual(['begun']);
});
