import { expect, test } from 'vitest';
import type { ComputerCondition } from '../../../../protocol/captureProtocol.ts';
import { createHostBench, type HostBench } from '../../../../testing/benches/hostBench.ts';

/** About 74 dB below full scale. */
const A_WHISPER = 6;

async function hear(bench: HostBench, ticks: number, sample: number): Promise<void> {
  for (let tick = 0; tick < ticks; tick += 1) {
    await bench.record(1, sample);
    bench.tick();
  }
}

test('an input that gives nothing but zeros is silenced at the fifth tick, until it gives any sound', async () => {
  const bench = createHostBench();
  await bench.goLive();
  await hear(bench, 4, 0);
  expect(bench.host.status().warnings).toEqual([]);
  await hear(bench, 1, 0);
  expect(bench.host.status().warnings).toEqual(['silenced']);
  await hear(bench, 1, A_WHISPER);
  expect(bench.host.status().warnings).toEqual([]);
  expect(bench.lines).toContain('warnings: went silenced');
});

test('a low level is told after thirty ticks of the room, and counted anew after a pause', async () => {
  const bench = createHostBench();
  await bench.goLive();
  await hear(bench, 29, A_WHISPER);
  // A tick that brings no sound says nothing of the room.
  bench.tick();
  expect(bench.host.status().warnings).toEqual([]);
  await hear(bench, 1, A_WHISPER);
  expect(bench.host.status().warnings).toEqual(['lowLevel']);
  bench.host.pause();
  bench.host.endThePause(false);
  await hear(bench, 1, A_WHISPER);
  expect(bench.host.status().warnings).toEqual([]);
});

test('the disk, the battery and the heat are warned of, and a disk that cannot be read is not judged', async () => {
  const condition: ComputerCondition = {
    onBattery: true,
    batteryPercent: 19,
    thermalState: 'serious',
  };
  let freeBytes: number | null = 500 * 1024 * 1024 - 1;
  let timesRead = 0;
  const bench = createHostBench({
    condition: () => condition,
    async freeBytes() {
      timesRead += 1;
      if (freeBytes === null) throw new Error('no such disk');
      return freeBytes;
    },
  });
  await bench.prepare();
  expect(bench.host.status()).toMatchObject({
    warnings: ['batteryLow', 'hot'],
    batteryPercent: 19,
  });
  bench.tick();
  expect(bench.host.status().warnings).toEqual(['storageLow', 'batteryLow', 'hot']);
  Object.assign(condition, { onBattery: false, thermalState: null });
  freeBytes = null;
  for (let tick = 0; tick < 30; tick += 1) {
    bench.tick();
    await Promise.resolve();
    await Promise.resolve();
  }
  expect(bench.host.status().warnings).not.toContain('storageLow');
  expect(timesRead).toBe(4);
  expect(bench.lines.filter((line) => line.includes('could not be read'))).toHaveLength(1);
});
