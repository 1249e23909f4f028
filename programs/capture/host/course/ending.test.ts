import { existsSync, readFileSync, readdirSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { isMarkedThatSoundIsMissing } from '../../../recordings/markers.ts';
import { recordingFolder } from '../../../recordings/recordingsFolder.ts';
import { writeWhole } from '../../../shared/files/writeWhole.ts';
import {
  MEETING_TO_PREPARE,
  createHostBench,
  type HostBench,
} from '../../../../testing/benches/hostBench.ts';
import { createScriptedPublishers } from '../../../../testing/benches/scriptedPublishers.ts';
import { until } from '../../../../testing/until.ts';
import { realFileSystem } from '../../recording/partFile.ts';

test('what the capture saw of a meeting that it held whole is kept as evidence', async () => {
  const bench = createHostBench();
  await bench.goLive();
  await bench.record(1);
  bench.tick(21);
  bench.vorbelsSaysOfTheStream({});
  bench.lastTry().ended({ how: 'lost', why: 'the line went' });
  bench.tick(5);
  bench.lastTry().accepted();
  bench.tick(21);
  bench.vorbelsSaysOfTheStream({ pushConnected: false });
  bench.host.stop(true, 'notification');
  await bench.over();
  expect(await bench.notes()).toMatchObject({
    parts: [{ confirmed: true }],
    evidence: {
      liveMilliseconds: 47_000,
      linkLossesWhileLive: 1,
      framesRecorded: 47,
      framesNotRecorded: 0,
      partFailed: false,
      timesVorbelsDroppedTheMeeting: 0,
      wentOnAir: true,
      timesNotReachingAfterOnAir: 2,
      wowzaAnsweredTheStop: true,
    },
  });
  expect(bench.said('on air left for notReaching at 21 s live')).toBe(true);
});

test('a meeting that ended while the computer slept has no evidence, as nobody saw its end', async () => {
  const bench = createHostBench();
  await bench.goLive();
  await bench.record(1);
  bench.host.power('suspend', bench.clocks.wall, 1);
  bench.pass(600_000);
  bench.host.power('resume', bench.clocks.wall, 2);
  bench.host.stop(true, 'broadcastPage');
  await bench.over();
  expect(await bench.notes()).toMatchObject({ parts: [{ confirmed: true }], evidence: null });
});

test('a mark says that the disk did not take a meeting whole, as several parts have no evidence', async () => {
  let diskIsFull = false;
  const bench = createHostBench({
    recordingFileSystem: {
      async createNew(path) {
        const file = await realFileSystem.createNew(path);
        const append = async (bytes: Uint8Array) => {
          if (diskIsFull) throw new Error('no space left on device');
          await file.append(bytes);
        };
        return { ...file, append };
      },
    },
  });
  await bench.goLive();
  await bench.record(1);
  diskIsFull = true;
  bench.programs.readFrames(50);
  await until('the failure', () => bench.said('part-1.aac could not be written'));
  diskIsFull = false;
  bench.tick(5);
  await bench.record(1);
  bench.host.stop(true, 'notification');
  await bench.over();
  expect(await bench.notes()).toMatchObject({
    parts: [{ file: 'part-1.aac' }, { file: 'part-2.aac' }],
    evidence: null,
  });
  const id = bench.told.findLast(({ recording }) => recording)?.recording ?? '';
  expect(await isMarkedThatSoundIsMissing(recordingFolder(bench.runFolder, id))).toBe(true);
});

test('a Stop is on its way to the disk before the core stops, and idle waits for the last write', async () => {
  let writes = 0;
  const last = Promise.withResolvers<void>();
  const bench = createHostBench({
    notesFileSystem: {
      async writeWhole(path, text) {
        writes += 1;
        if (text.includes('"state":"stopped"') && bench.said('at the stop')) await last.promise;
        await writeWhole(path, text);
      },
    },
  });
  await bench.goLive();
  await bench.record(1);
  await expect.poll(async () => (await bench.notes()).parts.length).toBe(1);
  const writesBefore = writes;
  bench.host.stop(false, 'broadcastPage');
  expect(writes).toBeGreaterThan(writesBefore);
  expect(bench.said('stopping: the reader')).toBe(true);
  await expect.poll(() => bench.said('what this capture saw')).toBe(true);
  bench.tick();
  expect(bench.told.at(-1)).toMatchObject({ phase: 'live', ended: null, recordedSeconds: 1 });
  last.resolve();
  await bench.over();
});

test('when the notes cannot be written any more, an empty file says that Stop was pressed', async () => {
  let diskIsFull = false;
  const bench = createHostBench({
    notesFileSystem: {
      writeWhole: async (path, text) => {
        if (diskIsFull) throw new Error('no space left on device');
        await writeWhole(path, text);
      },
    },
  });
  await bench.goLive();
  await bench.record(1);
  const folder = join(bench.runFolder, 'recordings', bench.host.status().recording ?? '');
  diskIsFull = true;
  bench.host.stop(false, 'broadcastPage');
  await bench.over();
  expect(existsSync(join(folder, 'stopped'))).toBe(true);
  expect(readdirSync(folder)).not.toContain('stopped-leaving-out');
});

test('on a full disk the empty file is there before the core has stopped', async () => {
  const publishers = createScriptedPublishers();
  const bench = createHostBench({
    makePublisher: (...given) => ({ ...publishers.makePublisher(...given), stop() {} }),
    notesFileSystem: {
      writeWhole: () => Promise.reject(new Error('no space left on device')),
    },
  });
  await bench.host.prepare(MEETING_TO_PREPARE);
  publishers.lastTry().accepted();
  bench.host.goLive();
  const folder = join(bench.runFolder, 'recordings', bench.host.status().recording ?? '');
  bench.host.stop(false, 'broadcastPage');
  await until('the empty file', () => existsSync(join(folder, 'stopped')));
  await until('the recorder', () => bench.said('the recorder stopped'));
  expect(bench.said('at the stop, ')).toBe(false);
  publishers.lastTry().ended({ how: 'stopped', wowzaAnsweredTheStop: true });
});

test.each([
  ['the process', async ({ host }: HostBench) => void host.stopEverything('the app is quitting')],
  [
    'a meeting given up',
    async ({ host, clocks }: HostBench) => {
      host.power('suspend', clocks.wall, 1);
      host.giveUp();
    },
  ],
])('a Stop that comes during the ending of %s is noted', async (_what, end) => {
  const bench = createHostBench();
  await bench.goLive();
  await bench.record(1);
  await end(bench);
  expect(bench.host.stop(false, 'broadcastPage')).toEqual({ ok: true });
  await bench.over();
  expect(await bench.notes()).toMatchObject({
    state: 'stopped',
    stopPressedAtClock: bench.clocks.wall,
    parts: [{ confirmed: true }],
    evidence: null,
  });
});

test('a Stop that comes during the last write is on the disk before idle is told', async () => {
  const last = Promise.withResolvers<void>();
  const idleToldWith: string[] = [];
  const bench = createHostBench({
    notesFileSystem: {
      async writeWhole(path, text) {
        if (bench.said('what this capture saw')) await last.promise;
        await writeWhole(path, text);
      },
    },
    tell({ phase, recording }) {
      if (phase !== 'idle' || recording === null) return;
      const folder = recordingFolder(bench.runFolder, recording);
      idleToldWith.push(readFileSync(join(folder, 'journal.json'), 'utf8'));
    },
  });
  await bench.goLive();
  const ended = bench.host.stopEverything('the app is quitting');
  await until('the last write', () => bench.said('what this capture saw'));
  bench.host.stop(false, 'broadcastPage');
  last.resolve();
  await ended;
  expect(idleToldWith).toEqual([expect.stringContaining('"state":"stopped"')]);
});

test('the end of the process leaves a meeting that can be carried on', async () => {
  const bench = createHostBench();
  await bench.goLive();
  await bench.record(1);
  await bench.host.stopEverything('the line to the main process has closed');
  expect(bench.told.at(-2)).toMatchObject({ ended: 'stopped', recordedSeconds: 1 });
  expect(await bench.notes()).toMatchObject({ state: 'live', evidence: null });
});
