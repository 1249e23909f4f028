/*
 * Moves the bench's clocks on without ticking, so that the host meets a gap at its next tick, and
 * checks what becomes of the broadcast. The tests differ in the fate of the connection: it goes on
 * working, is found closed later, or is taken away by a test being sent.
 */
import { expect, test } from 'vitest';
import { createHostBench } from '../../../../testing/benches/hostBench.ts';

test('a gap under a working connection is in doubt until the connection has lived through it', async () => {
  const bench = createHostBench();
  await bench.prepare();
  // The tick adds its own second: 9000 + 1000 is exactly the 10,000 ms allowed, while 9001 further
  // down makes 10,001 and counts as a gap.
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

  // After 59 ticks the gap is still in doubt; the 60th settles it and confirms the second part.
  bench.tick(59);
  expect((await bench.notes()).gapFoundAtClock).toBe(lastTick);
  bench.tick();
  await expect
    .poll(() => bench.notes())
    .toMatchObject({ gapFoundAtClock: null, parts: [{ confirmed: true }, { confirmed: true }] });
});

test('a connection found closed after a gap shows that the computer slept', async () => {
  const bench = createHostBench();
  await bench.goLive();
  const lostAtClock = bench.clocks.wall;
  bench.pass(14_000);
  bench.tick();
  const backAtClock = bench.clocks.wall;
  // Twenty ticks fall short of 60, so the gap is still suspected when the line goes, and the loss
  // is dated from the gap.
  bench.tick(20);
  expect(bench.host.status().phase).toBe('live');
  bench.lastTry().ended({ how: 'lost', why: 'the line went' });
  expect(bench.host.status()).toMatchObject({
    phase: 'resuming',
    answerWanted: { because: 'slept', lostAtClock, backAtClock },
  });
  await expect.poll(() => bench.host.status().sendingToWowza).toBe(false);
});

test('a test sent soon after a gap takes the connection away, and the broadcast stays prepared', async () => {
  const bench = createHostBench();
  await bench.prepare();
  bench.pass(14_000);
  bench.tick();
  expect(await bench.host.sendATest(10)).toEqual({ ok: true });
  expect(bench.said('ending the broadcast')).toBe(false);
});
