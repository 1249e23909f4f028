import { setImmediate as settle } from 'node:timers/promises';
import { expect, test } from 'vitest';
import type { WhatACallAsks } from '../../../protocol/captureMessages.ts';
import { NOT_CAPTURING, type CaptureStatus } from '../../../protocol/captureProtocol.ts';
import { createHandChildren } from '../../../testing/processes/handChildren.ts';
import { createHandTimers } from '../../../testing/handTimers.ts';
import {
  createCaptureWatch,
  MESSAGE_CAPTURE_ENDED,
  MESSAGE_CAPTURE_NOT_ANSWERING,
  MESSAGE_CAPTURE_NOT_READY,
} from './captureWatch.ts';

const READY = { kind: 'ready', processId: 1, ffmpeg: 'of the test' };
const LIVE: CaptureStatus = { ...NOT_CAPTURING, phase: 'live' };
const CONDITION = { onBattery: true, batteryPercent: 40, thermalState: null };
const STOP = { call: 'stop', leavingOutTheUnconfirmed: false, askedFrom: 'appItself' } as const;
const TO = {
  publishAddress: 'rtmps://wowza.example/live/x',
  publishUser: null,
  publishPassword: null,
};
const refused = (message: string) => ({ ok: false, message });

function aBench(waysFirst?: (call: WhatACallAsks) => Promise<void> | null) {
  const children = createHandChildren();
  const timers = createHandTimers();
  const statuses: string[] = [];
  const lines: string[] = [];
  let clock = 0;
  const watch = createCaptureWatch({
    startTheProcess: children.start,
    tellTheScreens: { status: ({ phase }) => void statuses.push(phase), level() {} },
    statusChanged() {},
    heldChanged() {},
    showTheWindow() {},
    log: (line) => void lines.push(line),
    ...(waysFirst && { waysFirst }),
    timers,
    monotonicMilliseconds: () => clock,
  });
  return {
    watch,
    children,
    statuses,
    lines,
    async passes(milliseconds: number) {
      clock += milliseconds;
      timers.pass(milliseconds);
      await settle();
    },
    /** Gives a ready process, without what it was told until then. */
    async aReadyProcess() {
      if (children.all.length === 0) watch.start();
      const child = children.last();
      child.says(READY);
      await settle();
      child.told();
      return child;
    },
  };
}

test('a process that ends before it is ready is started again later each time, any other at once', async () => {
  const { watch, children, passes } = aBench();
  watch.start();
  for (const wait of [1000, 2000, 4000, 8000, 16_000, 32_000, 60_000, 60_000]) {
    const { length } = children.all;
    children.last().exits();
    await passes(wait - 1);
    expect(children.all).toHaveLength(length);
    await passes(1);
    expect(children.all).toHaveLength(length + 1);
  }
  children.last().says(READY);
  children.last().exits();
  expect(children.all).toHaveLength(10);
  children.last().exits();
  await passes(1000);
  expect(children.all).toHaveLength(11);
  watch.end();
  children.last().exits();
  await passes(100_000);
  expect(children.all).toHaveLength(11);
});

test('a process that the system never started, and said nothing of, is started again', async () => {
  const { watch, children, passes } = aBench();
  watch.start();
  await passes(60_000);
  await passes(1000);
  expect(children.all).toHaveLength(2);
  // The first process comes after all, when another does its work.
  const [first, second] = children.all;
  first?.says(READY);
  expect(first?.hasBeenAskedToEnd).toBe(true);
  second?.says(READY);
  await passes(120_000);
  expect(children.all).toHaveLength(2);
});

test('a ready process hears first of the power, then all else that it missed, and then any call', async () => {
  const { watch, children, statuses, lines } = aBench();
  for (let number = 1; number <= 70; number += 1) watch.power('suspend', 1000, number);
  watch.condition(CONDITION);
  watch.ways({ 'a:443': 'DIRECT' });
  watch.start();
  const child = children.last();
  child.isGoing = true;
  child.says(READY);
  expect(lines).toContain(
    "the capture process could not be told of the computer's suspend: it is going",
  );
  await settle();
  child.exits(9);
  watch.note('the window is closed');

  const next = children.last();
  next.says(READY);
  const asked = watch.ask({ call: 'goLive' });
  await settle();
  const told = next.told();
  expect(told.slice(0, 64).map(({ number }) => number)).toEqual(
    Array.from({ length: 64 }, (_, place) => place + 7),
  );
  expect(told.slice(64)).toEqual([
    { kind: 'condition', ...CONDITION },
    { kind: 'ways', ways: { 'a:443': 'DIRECT' } },
    { kind: 'note', text: 'the capture process has ended with code 9' },
    { kind: 'note', text: 'the window is closed' },
    { kind: 'call', id: 2, call: 'status' },
    { kind: 'call', id: 3, call: 'goLive' },
  ]);
  next.says({ kind: 'answer', id: 3, ok: true, status: LIVE });
  expect(await asked).toEqual({ ok: true });

  statuses.length = 0;
  next.says({ kind: 'status', status: { ...LIVE, phase: 'prepared' } });
  next.says({ kind: 'answer', id: 2, ok: true, status: LIVE });
  await settle();
  expect(statuses).toEqual(['prepared']);
});

test('each reason for no answer has its sentence, and a call that gives an idle capture nothing to do needs none', async () => {
  const { watch, lines, passes, aReadyProcess } = aBench();
  const ask = () =>
    Promise.all(([STOP, { call: 'holdMute' }] as const).map((call) => watch.ask(call)));
  expect(await ask()).toEqual([{ ok: true }, refused(MESSAGE_CAPTURE_NOT_READY)]);

  const child = await aReadyProcess();
  const late = ask();
  await settle();
  await passes(9999);
  const [stop, mute] = child.told();
  await passes(1);
  expect(await late).toEqual([
    refused(MESSAGE_CAPTURE_NOT_ANSWERING),
    refused(MESSAGE_CAPTURE_NOT_ANSWERING),
  ]);
  expect(lines).toContain('the capture process did not answer stop within 10000 ms');
  const asked = ask();
  await settle();
  for (const call of [stop, mute]) child.says({ kind: 'answer', id: call?.['id'], ok: true });
  child.says({ kind: 'status', status: LIVE });
  child.exits(9);
  expect(watch.latestStatusAndAge()).toEqual({ status: NOT_CAPTURING, ageMilliseconds: 0 });
  expect(await asked).toEqual([{ ok: true }, refused(MESSAGE_CAPTURE_ENDED)]);
  expect(lines).toContain('the capture process has ended with code 9, while live');

  const next = await aReadyProcess();
  next.isGoing = true;
  expect(await ask()).toEqual([
    refused(MESSAGE_CAPTURE_NOT_READY),
    refused(MESSAGE_CAPTURE_NOT_READY),
  ]);
});

test('a capture process too busy to say what it holds is asked again until it does', async () => {
  const { watch, children, passes } = aBench();
  watch.start();
  const child = children.last();
  child.says(READY);
  await settle();
  await passes(10_000);
  expect(watch.held()).toEqual({ said: false });
  const [, again] = child.told();
  child.says({ kind: 'answer', id: again?.['id'], ok: true, status: NOT_CAPTURING });
  await passes(10_000);
  expect(watch.held()).toMatchObject({ said: true, recording: null });
  expect(child.told()).toEqual([]);
});

test('a network check has a minute, and must come back with results', async () => {
  const { watch, passes, aReadyProcess } = aBench();
  const child = await aReadyProcess();
  const what = { vorbelsAddress: '', uploadAddress: '', council: 'abc', ...TO };
  const answers = [1, 2, 3].map(() => watch.ask({ call: 'checkTheNetwork', what }));
  await settle();
  await passes(59_999);
  const [first, second] = child.told();
  child.says({ kind: 'answer', id: first?.['id'], ok: true, results: [] });
  child.says({ kind: 'answer', id: second?.['id'], ok: true });
  await passes(1);
  expect(await Promise.all(answers)).toEqual([
    { ok: true, results: [] },
    refused(MESSAGE_CAPTURE_NOT_ANSWERING),
    refused(MESSAGE_CAPTURE_NOT_ANSWERING),
  ]);
});

test('no Stop overtakes the call before it, which waits for the ways of its hosts', async () => {
  const asked: PromiseWithResolvers<void>[] = [];
  const { watch, children, lines, aReadyProcess } = aBench(({ call }) => {
    if (call !== 'connect') return null;
    const ways = Promise.withResolvers<void>();
    asked.push(ways);
    return ways.promise;
  });
  const child = await aReadyProcess();
  const callsTold = () => child.told().map(({ call }) => call);
  void watch.ask({ call: 'connect', to: TO });
  void watch.ask(STOP);
  await settle();
  expect(callsTold()).toEqual([]);
  asked[0]?.reject(new Error('no PAC file'));
  await settle();
  // The stop follows though the call before it has no answer yet.
  expect(callsTold()).toEqual(['connect', 'stop']);
  expect(lines).toContain("the system's proxy could not be asked before connect: no PAC file");

  const held = watch.ask({ call: 'connect', to: TO });
  child.exits();
  asked[1]?.resolve();
  expect(await held).toEqual(refused(MESSAGE_CAPTURE_NOT_READY));
  expect(children.last().told()).toEqual([]);
});
