import { expect, test } from 'vitest';
import { NOT_CAPTURING } from '../../../protocol/captureProtocol.ts';
import { MEETING_TO_PREPARE, createHostBench } from '../../../testing/benches/hostBench.ts';
import {
  MESSAGE_ALREADY_BEING_TESTED,
  MESSAGE_NETWORK_BEING_TESTED,
  MESSAGE_NOT_TESTED_WHILE_BROADCASTING,
} from '../networkCheck/networkCheck.ts';
import { THE_TONE } from '../sound/soundSource.ts';
import {
  MESSAGE_ALREADY_AT_WORK,
  MESSAGE_ALREADY_BROADCASTING,
  MESSAGE_NOT_LIVE_NOW,
  MESSAGE_STOPPED_BEFORE_IT_BEGAN,
} from './answers.ts';
import type { SourceChoice } from './captureHostParts.ts';

const TAKEN = { ok: true };
const NOT_LIVE_NOW = { ok: false, message: MESSAGE_NOT_LIVE_NOW };
const WHAT = { ...MEETING_TO_PREPARE, uploadAddress: 'https://uploads.example' };

test('a meeting is prepared, goes live and is on air, and its end is told once its notes are written', async () => {
  const bench = createHostBench();
  await bench.prepare();
  bench.tick(3);
  expect(bench.told.at(-1)).toMatchObject({ phase: 'prepared', link: 'connected', forSeconds: 3 });
  expect(bench.host.goLive()).toEqual(TAKEN);
  await bench.record(2);
  bench.tick(21);
  bench.vorbelsSaysOfTheStream({});
  const { told } = bench;
  expect(told.at(-1)).toMatchObject({ phase: 'live', onAir: 'onAir', liveForSeconds: 21 });
  expect(Object.keys(told.at(-1) ?? {})).toEqual(Object.keys(NOT_CAPTURING));

  expect(bench.host.stop(false, 'broadcastPage')).toEqual(TAKEN);
  bench.tick();
  expect(told.at(-1)).toMatchObject({ phase: 'live', ended: null });
  await bench.over();
  expect(told.at(-2)).toMatchObject({
    phase: 'idle',
    ended: 'stopped',
    recording: 'abc-12-20261014T090503Z',
    recordedSeconds: 2,
    sendingToWowza: false,
  });
  expect(await bench.notes()).toMatchObject({
    state: 'stopped',
    silenceBeforeMilliseconds: 0,
    parts: [{ file: 'part-1.aac', confirmed: true, sentToWowza: true }],
  });
  expect(bench.lines.join('\n')).not.toContain(MEETING_TO_PREPARE.publishPassword);
});

test('while a start chooses what to read, another is refused and a Stop and power events are kept for it', async () => {
  const choice = Promise.withResolvers<SourceChoice>();
  const { host, tries, told, said } = createHostBench({ chooseTheSource: () => choice.promise });
  const preparing = host.prepare(MEETING_TO_PREPARE);
  expect(await host.prepare(MEETING_TO_PREPARE)).toMatchObject({
    message: MESSAGE_ALREADY_BROADCASTING,
  });
  expect(await host.recordOnly('abc')).toMatchObject({ message: MESSAGE_ALREADY_AT_WORK });
  expect(await host.checkTheNetwork(WHAT)).toMatchObject({
    message: MESSAGE_NOT_TESTED_WHILE_BROADCASTING,
  });
  expect(said('asked to test the network while choosing what to read: refused')).toBe(true);
  expect(host.status()).toBe(NOT_CAPTURING);
  expect(host.stop(false, 'broadcastPage')).toEqual(TAKEN);
  choice.resolve({ source: THE_TONE });
  expect(await preparing).toEqual({ ok: false, message: MESSAGE_STOPPED_BEFORE_IT_BEGAN });
  expect([tries, told]).toEqual([[], []]);
});

test('the network check has a turn of its own, over before its answer is given', async () => {
  const results = Promise.withResolvers<[]>();
  const { host } = createHostBench({ checkTheNetwork: () => results.promise });
  const testing = host.checkTheNetwork(WHAT);
  expect(await host.prepare(MEETING_TO_PREPARE)).toMatchObject({
    message: MESSAGE_NETWORK_BEING_TESTED,
  });
  expect(await host.checkTheNetwork(WHAT)).toMatchObject({ message: MESSAGE_ALREADY_BEING_TESTED });
  results.resolve([]);
  expect(await testing).toEqual({ ok: true, results: [] });
  expect(await host.checkTheNetwork(WHAT)).toEqual({ ok: true, results: [] });
});

test('an operation that has no meaning now changes nothing, and the officer hears of it where it matters', async () => {
  const bench = createHostBench();
  const { host, said } = bench;
  expect([host.goLive(), host.pause(), host.giveUp(), host.chooseInput(1)]).toEqual([
    TAKEN,
    NOT_LIVE_NOW,
    TAKEN,
    TAKEN,
  ]);
  expect(said('asked to choose the input 1 while idle: nothing done')).toBe(true);
  expect(await host.recordOnly('abc')).toEqual(TAKEN);
  expect([host.goLive(), host.giveUp(), host.letTheRecordingGo()]).toEqual([
    NOT_LIVE_NOW,
    NOT_LIVE_NOW,
    TAKEN,
  ]);
  expect(await host.connect(MEETING_TO_PREPARE)).toEqual(NOT_LIVE_NOW);
  host.stop(false, 'broadcastPage');
  expect([host.goLive(), host.chooseInput(1)]).toEqual([NOT_LIVE_NOW, TAKEN]);
  expect(said('asked to go live while ending (stopped): nothing done')).toBe(true);
  expect(host.status().phase).toBe('recordingOnly');
  await bench.over();
  await bench.goLive();
  expect(host.goLive()).toEqual(TAKEN);
  expect(said('asked to go live while live: nothing done')).toBe(true);
});
