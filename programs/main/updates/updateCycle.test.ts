/*
 * Drives the update cycle by hand, with timers that move only when told and steps that stay open
 * until a test ends them. A test passes time to make a look due, ends the steps in the order the
 * cycle begins them, and compares the state, the open steps and the last log line. That makes it
 * possible to change busyChanged or call stop at an exact point within a look.
 */
import { setImmediate as settled } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { createHandTimers } from '../../../testing/handTimers.ts';
import { createUpdates, type UpdatesParts } from './updateCycle.ts';

const FEED = 'https://download.example/update.json';
const RELEASE = { version: '1.0.4', build: 12, sha256: 'a'.repeat(64), size: 5, url: 'new.exe' };
const FIRST = 300_000;
const SIX_HOURS = 21_600_000;

/** Each step of a look waits until the test lets it go on. */
function aCycle(changed: Partial<UpdatesParts> = {}) {
  const timers = createHandTimers();
  const lines: string[] = [];
  // Holds the steps in the order they began. Only end takes one out, so a step that was cut stays
  // listed although its promise has already been rejected.
  const steps: { step: string; resolve: (value: never) => void; reject: (e: Error) => void }[] = [];
  function step<Result>(name: string, cut?: AbortSignal): Promise<Result> {
    return new Promise((resolve, reject) => {
      steps.push({ step: name, resolve, reject });
      cut?.addEventListener('abort', () => reject(new Error('aborted')));
    });
  }
  const updates = createUpdates({
    name: 'windows update',
    feed: FEED,
    ending: '.exe',
    handedTo: 'the folder it is kept in',
    timers,
    readFeed: (_feed, cut) => step('feed', cut),
    runningBuild: () => 11,
    whyItCannotBeReplaced: () => Promise.resolve(null),
    download: (_release, cut) => step('download', cut),
    refusalOf: () => step('checks'),
    handOver: () => step('handOver'),
    clearUp: () => step('clearUp'),
    log: (line) => void lines.push(line.replace('windows update: ', '')),
    ...changed,
  });
  updates.start();
  /** Ends the step that is under way, which must be this one. */
  async function end(name: string, value: unknown = null) {
    // The cycle goes on in promise callbacks; waiting for setImmediate lets those run, so that the
    // next step has begun before the list is read.
    await settled();
    const [first] = steps.splice(0, 1);
    expect(first?.step).toBe(name);
    if (value instanceof Error) first?.reject(value);
    else first?.resolve(value as never);
    await settled();
  }
  const underWay = () => steps.map(({ step }) => step);
  return { updates, timers, lines, end, underWay };
}

test('a look waits for nothing to be under way, and a slow clear-up for nobody but the next look', async () => {
  const { updates, timers, end, underWay, lines } = aCycle();
  updates.busyChanged(true);
  // The look falls due while busy, and the timer does not fire again for it: it stays due until
  // busyChanged(false) starts it.
  timers.pass(FIRST);
  expect(underWay()).toEqual([]);
  updates.busyChanged(false);
  await end('feed', RELEASE);
  updates.busyChanged(true);
  // Free again before the cut look has returned, so this call starts nothing. The look is marked
  // due once it returns, and the end of the clear-up begins it.
  updates.busyChanged(false);
  await settled();
  expect(underWay()).toEqual(['download', 'clearUp']);
  // This only takes the cut download off the list; settling its promise again changes nothing.
  await end('download');
  expect(underWay()).toEqual(['clearUp']);
  await end('clearUp', new Error('still held open'));
  expect(underWay()).toEqual(['feed']);
  expect(lines.at(-1)).toContain('it is started again once nothing is');
});

test('a checked file is handed over once nothing is under way, and no look follows', async () => {
  const { updates, timers, end, underWay } = aCycle();
  timers.pass(FIRST);
  await end('feed', RELEASE);
  await end('download', 'update.exe');
  // The download is over and the checks take no signal, so being busy now does not undo them; it
  // only holds the file at checked.
  updates.busyChanged(true);
  await end('checks');
  expect([updates.state(), underWay()]).toEqual(['checked', []]);
  updates.busyChanged(false);
  // A hand-over that has begun is not stopped by a new broadcast.
  updates.busyChanged(true);
  await end('handOver');
  await end('clearUp');
  updates.busyChanged(false);
  timers.pass(SIX_HOURS);
  expect([updates.state(), underWay()]).toEqual(['ready', []]);
});

// Each row names the step at which the look ends, what that step gives, and the line logged for
// it.
test.each([
  ['feed', new Error('no network'), 'the look failed: no network'],
  ['feed', { ...RELEASE, build: 11 }, 'build 11 is running and the newest is 11: nothing to do'],
  ['feed', { ...RELEASE, build: 0 }, "update.json's build is not a whole number above 0"],
  ['download', new Error('disk full'), 'the look failed: disk full'],
  ['checks', 'it is bad', 'build 12 was refused: it is bad'],
  ['handOver', new Error('gone'), 'the folder it is kept in did not take build 12: gone'],
])('after %s gives %s the next look is six hours later', async (last, value, line) => {
  const { timers, lines, end, underWay } = aCycle();
  timers.pass(FIRST);
  for (const [step, given] of [
    ['feed', RELEASE],
    ['download', 'update.exe'],
    ['checks', null],
    ['handOver', null],
  ] as const) {
    // Earlier steps get their good value. The loop must stop at the named one, as the cycle begins
    // none of the steps after it.
    await end(step, step === last ? value : given);
    if (step === last) break;
  }
  expect(lines.at(-1)).toBe(line);
  await end('clearUp');
  timers.pass(SIX_HOURS - 1);
  expect(underWay()).toEqual([]);
  timers.pass(1);
  expect(underWay()).toEqual(['feed']);
});

test('a download that takes half an hour is a failed look, and a stopped cycle does nothing more', async () => {
  const { updates, timers, lines, end, underWay } = aCycle();
  timers.pass(FIRST);
  await end('feed', RELEASE);
  // The limit aborts with an ordinary error, not the one for a broadcast, so the look counts as
  // failed and the next is six hours away, not due at once.
  timers.pass(1_800_000);
  await end('download');
  expect(lines.at(-1)).toBe('the look failed: the download took longer than 1800000 ms');
  await end('clearUp');
  timers.pass(SIX_HOURS);
  await settled();
  // Stopping cuts the open feed, and the look then returns without a log line, a clear-up or a new
  // timer.
  updates.stop();
  await end('feed', RELEASE);
  timers.pass(SIX_HOURS);
  expect(underWay()).toEqual([]);
});
