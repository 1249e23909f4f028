import { existsSync, readdirSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { writeWhole } from '../../shared/files/writeWhole.ts';
import { createHostBench } from '../../../testing/hostBench.ts';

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

test('the end of the process leaves a meeting that can be carried on', async () => {
  const bench = createHostBench();
  await bench.goLive();
  await bench.record(1);
  await bench.host.stopEverything('the line to the main process has closed');
  expect(bench.told.at(-2)).toMatchObject({ ended: 'stopped', recordedSeconds: 1 });
  expect(await bench.notes()).toMatchObject({ state: 'live', evidence: null });
});
