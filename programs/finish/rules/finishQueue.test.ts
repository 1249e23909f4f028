import { setImmediate } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { createHandTimers } from '../../../testing/handTimers.ts';
import { createFinishQueue, type FollowedBy, type RunResult } from './finishQueue.ts';

/** A queue whose runs end when the test says so. */
function aQueue() {
  const timers = createHandTimers();
  const runs: string[] = [];
  const lines: string[] = [];
  const followed: FollowedBy[] = [];
  let end = Promise.withResolvers<RunResult>();
  const queue = createFinishQueue({
    run(because) {
      runs.push(because);
      end = Promise.withResolvers();
      return end.promise;
    },
    log: (line) => void lines.push(line),
    timers,
    afterARun: (followedBy) => void followed.push(followedBy),
  });
  return {
    queue,
    runs,
    lines,
    followed,
    pass: async (milliseconds: number) => {
      timers.pass(milliseconds);
      await setImmediate();
    },
    runEnds: async (result: RunResult | Error) => {
      await setImmediate();
      if (result instanceof Error) end.reject(result);
      else end.resolve(result);
      await setImmediate();
    },
  };
}

test('however many runs are asked for during one, one follows it', async () => {
  const { queue, runs, followed, runEnds } = aQueue();
  queue.ask('finish');
  for (const because of ['released', 'logOwed', 'meetingChosen'] as const) queue.ask(because);
  const settled = queue.settled().then(() => runs.push('settled'));
  await runEnds('nothingMoreToDo');
  expect(runs).toEqual(['finish', 'released']);
  await runEnds('nothingMoreToDo');
  await settled;
  expect(runs).toEqual(['finish', 'released', 'settled']);
  expect(followed).toEqual([
    { runsAgainNow: true, comingBackAfter: null },
    { runsAgainNow: false, comingBackAfter: null },
  ]);
});

test('each come-back in a row waits half a minute longer, up to ten minutes', async () => {
  const { queue, runs, lines, followed, pass, runEnds } = aQueue();
  queue.ask('finish');
  for (let run = 1; run <= 21; run += 1) {
    await runEnds(run === 2 ? new Error('the disk is gone') : 'comeBack');
    const wait = Math.min(run * 30_000, 600_000);
    expect(queue.comingBackAfter).toBe(wait);
    expect(followed.at(-1)).toEqual({ runsAgainNow: false, comingBackAfter: wait });
    await pass(wait - 1);
    expect(runs).toHaveLength(run);
    await pass(1);
    expect(runs).toHaveLength(run + 1);
    expect(queue.comingBackAfter).toBeNull();
  }
  expect(new Set(runs)).toEqual(new Set(['finish', 'comeBack']));
  expect(lines).toEqual(['finishing: the run failed: the disk is gone']);
  await runEnds('nothingMoreToDo');
  queue.ask('finish');
  await runEnds('comeBack');
  expect(queue.comingBackAfter).toBe(30_000);
});

test('asking for a run ends the wait for the next, and the wait after it is short again', async () => {
  const { queue, runs, pass, runEnds } = aQueue();
  queue.ask('finish');
  await runEnds('comeBack');
  await pass(30_000);
  await runEnds('comeBack');
  queue.ask('released');
  await runEnds('comeBack');
  expect(runs).toEqual(['finish', 'comeBack', 'released']);
  expect(queue.comingBackAfter).toBe(30_000);
});

test('once begun, it asks by itself every ten minutes, until it is ended for good', async () => {
  const { queue, runs, followed, pass, runEnds } = aQueue();
  await pass(600_000);
  queue.begin();
  queue.begin('quitGivenUp');
  await runEnds('nothingMoreToDo');
  for (let time = 0; time < 2; time += 1) {
    await pass(600_000);
    await runEnds('nothingMoreToDo');
  }
  expect(runs).toEqual(['ready', 'byItself', 'byItself']);

  queue.ask('finish');
  queue.ask('released');
  const ended = queue.end().then(() => runs.push('ended'));
  queue.ask('logOwed');
  await setImmediate();
  expect(runs.at(-1)).toBe('finish');
  await runEnds('comeBack');
  await ended;
  queue.begin();
  await pass(1_200_000);
  expect(runs.slice(3)).toEqual(['finish', 'ended']);
  expect(followed).toHaveLength(3);
});
