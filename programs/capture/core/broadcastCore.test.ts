import { existsSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import type { PublishAddress } from '../../../protocol/captureProtocol.ts';
import { readAdtsFrames } from '../../shared/sound/adts.ts';
import { createHandTicks } from '../../../testing/handTicks.ts';
import { createScriptedPrograms } from '../../../testing/benches/scriptedPrograms.ts';
import {
  createScriptedPublishers,
  type ScriptedTry,
} from '../../../testing/benches/scriptedPublishers.ts';
import { temporaryFolder } from '../../../testing/temporaryFolder.ts';
import { until } from '../../../testing/until.ts';
import type { PublishEnding } from '../rtmp/publishing.ts';
import { THE_TONE } from '../sound/soundSource.ts';
import type {
  BroadcastCoreParts,
  BroadcastCoreSettings,
  BroadcastCoreStatus,
} from './broadcastCoreParts.ts';
import { realTimers } from '../../../tools/timers.ts';
import { createBroadcastCore } from './broadcastCore.ts';

const MEETING: PublishAddress = {
  host: 'localhost',
  port: 1935,
  insideTls: false,
  application: 'live',
  streamName: 'harbour',
};
const TEST_STREAM = { ...MEETING, streamName: 'harbour-test' };

const SETTINGS: BroadcastCoreSettings = {
  source: THE_TONE,
  address: MEETING,
  credential: { user: 'harbour', password: 'lighthouse' },
  acknowledgementWindowBytes: 4096,
  firstFrameMilliseconds: 0,
  keepSamplesSeconds: 0,
};
const CARRIED_ON = { ...SETTINGS, address: null, credential: null };

function startACore(given: Partial<BroadcastCoreParts> = {}) {
  const runFolder = temporaryFolder();
  const ticks = createHandTicks();
  const programs = createScriptedPrograms();
  const lines: string[] = [];
  const told: BroadcastCoreStatus[] = [];
  const { tries, lastTry, makePublisher } = createScriptedPublishers();
  const core = createBroadcastCore({
    runFolder,
    ticks,
    programsFor: () => programs,
    makePublisher,
    log: (line) => void lines.push(line),
    tell: (status) => void told.push(status),
    tellLevel() {},
    monotonicMilliseconds: () => 0,
    memoryInUseBytes: () => 0,
    ...realTimers,
    recordingFolderAtGoLive: () => join(runFolder, 'recordings', 'harbour-7'),
    ...given,
  });
  const framesOut = () => {
    const { room = 0, silence = 0 } = core.status().sound?.framesOut ?? {};
    return room + silence;
  };
  return {
    core,
    runFolder,
    ticks,
    lines,
    told,
    tries,
    lastTry,
    /** Waits until that many frames of the room's sound have come out of the encoder. */
    read: async (frames: number): Promise<void> => {
      const wanted = framesOut() + frames;
      programs.readFrames(frames);
      await until(`${wanted} frames`, () => framesOut() === wanted);
    },
    said: (beginning: string) => lines.find((line) => line.startsWith(beginning)),
  };
}

const REFUSED: PublishEnding = { how: 'refused', refusal: 'other', wowzaSaid: 'not you' };

test('a broadcast sends silence until it is live, then records and sends the room to its last frame', async () => {
  const { core, told, lines, lastTry, read, said, runFolder } = startACore();
  core.prepare(SETTINGS);
  await read(3);
  core.goLive();
  expect(core.status()).toMatchObject({ phase: 'prepared', wowzaHasAccepted: false });
  lastTry().accepted();
  await read(4);
  core.goLive();
  await read(5);

  const stopped = core.stop();
  expect(core.stop()).toBe(stopped);
  await stopped;

  expect(told.at(-1)).toMatchObject({ phase: 'idle', ended: null, wowzaAnsweredTheStop: true });
  expect(core.status().phase).toBe('idle');
  expect(lastTry().counts.framesSent).toBe(9);
  const part = readFileSync(join(runFolder, 'recordings', 'harbour-7', 'part-1.aac'));
  expect(readAdtsFrames(part).frames).toHaveLength(5);
  expect(said('figures, the frames')).toContain('every sample is in a frame');
  expect(said('figures, the recording')).toContain('every room frame is accounted for');
  expect(said('figures, the sending')).toContain('every frame is accounted for');
  expect(lines.join('\n')).not.toContain('lighthouse');
});

test('a broadcast that Wowza refuses before its start ends by itself', async () => {
  const { core, told, lastTry, said } = startACore();
  core.prepare(SETTINGS);
  lastTry().ended(REFUSED);
  await core.stop();
  expect(told.at(-1)).toMatchObject({ phase: 'idle', ended: 'refused' });
  expect(told.at(-1)?.linkWhy).toContain('not you');
  expect(said('figures')).toBeUndefined();
});

test('a recording folder that cannot be made at go live is made as soon as it can be', async () => {
  const { core, ticks, lastTry, read, runFolder } = startACore();
  const inTheWay = join(runFolder, 'recordings');
  writeFileSync(inTheWay, '');
  core.prepare(SETTINGS);
  lastTry().accepted();
  core.goLive();
  await read(2);
  const isInTrouble = () => core.status().troubles.includes('recordingCannotBeWritten');
  await until('the trouble', isInTrouble);

  rmSync(inTheWay);
  ticks.tick(5);
  await read(3);
  await until('the recording', () => !isInTrouble());
  await core.stop();
  expect(existsSync(join(inTheWay, 'harbour-7', 'part-2.aac'))).toBe(true);
});

test('a meeting carried on records at once, and is sent once it is told where to', async () => {
  const { core, runFolder, tries, lastTry, read } = startACore();
  core.prepare({ ...CARRIED_ON, recordingFolder: runFolder, firstPartNumber: 3 });
  expect(core.recordTheRoom()).toBe(true);
  await read(2);
  expect(await core.connectTo({ ...MEETING, host: 'example.org' }, null)).toBe(false);
  expect(tries).toHaveLength(0);

  expect(await core.connectTo(MEETING, null)).toBe(true);
  lastTry().ended(REFUSED);
  expect(tries).toHaveLength(2);
  lastTry().accepted();
  await read(2);
  const connecting = core.connectTo(MEETING, null);
  await core.stop();
  expect(await connecting).toBe(false);
  expect(readAdtsFrames(readFileSync(join(runFolder, 'part-3.aac'))).frames).toHaveLength(4);
});

test('only going live records the room of an ordinary broadcast', async () => {
  const { core } = startACore();
  core.prepare(SETTINGS);
  expect(core.recordTheRoom()).toBe(false);
  expect(core.status().phase).toBe('prepared');
  await core.stop();
});

test('by itself the core numbers its own files, never one of an earlier broadcast', async () => {
  const { core, runFolder, said } = startACore({ recordingFolderAtGoLive: undefined });
  writeFileSync(join(runFolder, 'input-samples-7.raw'), '');
  core.prepare({ ...SETTINGS, keepSamplesSeconds: 1 });
  expect(core.status().recordingFolder).toBe(join(runFolder, 'recording-8'));
  await core.stop();
  expect(existsSync(join(runFolder, 'input-samples-8.raw'))).toBe(true);
  core.prepare({ ...SETTINGS, address: { ...MEETING, port: 0 } });
  expect(said('the broadcast cannot be prepared')).toContain('the port');
});

test('a test sends the room for its seconds, records nothing, and gives the meeting its connection back', async () => {
  const { core, ticks, tries, lastTry, read, said } = startACore();
  core.prepare(SETTINGS);
  lastTry().accepted();
  expect(await core.sendATest(TEST_STREAM, 10)).toBe(true);
  expect(await core.sendATest(TEST_STREAM, 10)).toBe(false);
  expect(lastTry().streamName).toBe('harbour-test');
  lastTry().accepted();
  await read(4);
  ticks.tick(10);
  expect(core.status()).toMatchObject({
    link: 'connecting',
    test: { stage: 'over', sendingForSeconds: 10, ended: 'done' },
  });
  core.goLive();
  expect(core.status().phase).toBe('prepared');

  await until('the meeting to have the link', () => !core.sendsToATest());
  expect(tries.map(({ streamName }) => streamName)).toEqual(['harbour', 'harbour-test', 'harbour']);
  core.goLive();
  expect(core.status().phase).toBe('prepared');
  lastTry().accepted();
  core.goLive();
  expect(core.status()).toMatchObject({ phase: 'live', test: null });
  await core.stop();
  expect(said('figures, the recording')).toContain('4 room frames of a test');
  expect(said('figures, the recording')).toContain('every room frame is accounted for');
});

test.each([
  ['refused', (attempt: ScriptedTry) => attempt.ended(REFUSED)],
  ['notConnected', (attempt: ScriptedTry) => attempt.ended({ how: 'notReached', why: 'gone' })],
  [
    'lost',
    (attempt: ScriptedTry) => {
      attempt.accepted();
      attempt.ended({ how: 'lost', why: 'gone' });
    },
  ],
])('a test that is %s leaves the broadcast prepared', async (ended, happen) => {
  const { core, lastTry } = startACore();
  core.prepare(SETTINGS);
  await core.sendATest(TEST_STREAM, 10);
  happen(lastTry());
  expect(core.status().test?.ended).toBe(ended);
  await until('the meeting to have the link', () => !core.sendsToATest());
  expect(core.status().phase).toBe('prepared');
  expect(lastTry().streamName).toBe('harbour');
  await core.stop();
});

test('a test ended while the meeting is still being disconnected is never tried', async () => {
  const { core, tries } = startACore();
  core.prepare(SETTINGS);
  const taken = core.sendATest(TEST_STREAM, 10);
  core.endTheTest();
  expect(await taken).toBe(true);
  await until('the meeting to have the link', () => !core.sendsToATest());
  expect(tries.map(({ streamName }) => streamName)).toEqual(['harbour', 'harbour']);
  await core.stop();
});

test('a stop during a test still accounts for every frame', async () => {
  const { core, lastTry, read, said } = startACore();
  core.prepare(SETTINGS);
  await core.sendATest(TEST_STREAM, 10);
  lastTry().accepted();
  await read(4);
  await core.stop();
  expect(said('figures, the recording')).toContain('every room frame is accounted for');
  expect(said('figures, the sending')).toContain('every frame is accounted for');
});
