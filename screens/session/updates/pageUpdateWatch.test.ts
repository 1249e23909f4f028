/*
 * Tests the watch for newer builds with a clock, a timer and a page that the test controls, so no
 * real time passes and nothing is fetched. Each test builds its own set with watching(), changes
 * the page's text or the time, sets off a look, and then counts page reads and reports.
 */
import { expect, test } from 'vitest';
import type { Timers } from '../../../tools/timers.ts';
import { createPageUpdateWatch, moduleScriptsIn } from './pageUpdateWatch.ts';

const OLD =
  '<SCRIPT crossorigin src="/a.js" type = "module"></SCRIPT><script src="/b.js"></script>';
const NEW = "<script type='module' src='/c.js'></script>";

/**
 * Lets the promises of a look finish first, as setImmediate runs its callback after the pending
 * microtasks. Without it the counts would be checked too early.
 */
const settled = () => new Promise((resolve) => setImmediate(resolve));

function watching() {
  let [now, seen, tick] = [1000, () => {}, () => {}];
  const page = { text: OLD as string | null, reads: 0 };
  const found = { newer: 0 };
  const timers: Timers = { after: (_milliseconds, callback) => ((tick = callback), () => {}) };
  const stop = createPageUpdateWatch({
    ours: ['/a.js'],
    readThePage: async () => ((page.reads += 1), page.text),
    whenSeen: (listener) => ((seen = listener), () => (seen = () => {})),
    timers,
    now: () => now,
    onNewer: () => (found.newer += 1),
  });
  return {
    page,
    found,
    stop,
    tick: () => (tick(), settled()),
    seenAfter: (milliseconds: number) => ((now += milliseconds), seen(), settled()),
  };
}

test("a page's scripts are found however its HTML is written", () => {
  expect(moduleScriptsIn(OLD + NEW)).toEqual(['/a.js', '/c.js']);
});

test('a newer build is told once; what cannot be read is no newer one', async () => {
  const { page, found, tick } = watching();
  await tick();
  page.text = null;
  await tick();
  page.text = '<h1>Sign in to the hotel’s Wi-Fi</h1>';
  await tick();
  expect(found.newer).toBe(0);
  page.text = NEW;
  await tick();
  await tick();
  // Five ticks give four reads: the fourth finds the new script and stops the watch, so the fifth
  // neither reads nor reports.
  expect([found.newer, page.reads]).toEqual([1, 4]);
});

test('a page that is seen again looks, but not within a minute', async () => {
  const { page, seenAfter } = watching();
  await seenAfter(0);
  // The first look is at 1000. At 60,999 only 59,999 have passed, so nothing is read; one more
  // makes 60,000, which is enough.
  await seenAfter(59_999);
  expect(page.reads).toBe(1);
  await seenAfter(1);
  expect(page.reads).toBe(2);
});
