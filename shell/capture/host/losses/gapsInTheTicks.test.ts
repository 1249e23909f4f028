import { expect, test } from 'vitest';
import { createHostBench } from '../../../testing/hostBench.ts';

test('a gap under a working connection is in doubt until the connection has lived through it', async () => {
  const bench = createHostBench();
  await bench.prepare();
  bench.pass(9000);
  bench.tick();
  expect(bench.said('the ticks stopped for')).toBe(false);

  bench.host.goLive();
  await bench.record(1);
  const lastTick = bench.clocks.wall;
  bench.pass(9001);
  bench.tick();
  await bench.record(1);
  expect(bench.tries).toHaveLength(1);
  await expect
    .poll(() => bench.notes())
    .toMatchObject({
      gapFoundAtClock: lastTick,
      parts: [{ confirmed: true }, { confirmed: false }],
    });

  bench.tick(59);
  expect((await bench.notes()).gapFoundAtClock).toBe(lastTick);
  bench.tick();
  await expect
    .poll(() => bench.notes())
    .toMatchObject({ gapFoundAtClock: null, parts: [{ confirmed: true }, { confirmed: true }] });
});
