import { expect, test } from 'vitest';
import {
  BENCH_OPENS_AT_CLOCK,
  MEETING_TO_PREPARE,
  createHostBench,
  type HostBench,
} from '../../../../testing/benches/hostBench.ts';
import { createScriptedPublishers } from '../../../../testing/benches/scriptedPublishers.ts';
import { until } from '../../../../testing/until.ts';
import type { SourceChoice } from '../captureHostParts.ts';
import { THE_TONE } from '../../sound/soundSource.ts';

const SHORT = 30_000;
const LONG = 600_000;

type Told = 'suspend' | 'suspendTimedLate' | 'asleep' | 'resume' | 'tick';

function sleepAndWake(bench: HostBench, milliseconds: number, order: readonly Told[]): void {
  const lostAt = bench.clocks.wall;
  const steps: Record<Told, () => void> = {
    suspend: () => bench.host.power('suspend', lostAt, 1),
    suspendTimedLate: () => bench.host.power('suspend', lostAt + milliseconds, 1),
    asleep: () => bench.pass(milliseconds),
    resume: () => bench.host.power('resume', lostAt + milliseconds, 2),
    tick: () => bench.tick(),
  };
  for (const step of order) steps[step]();
}

const ORDERS: [string, Told[]][] = [
  ['both messages, then the tick', ['suspend', 'asleep', 'resume', 'tick']],
  ['the tick between the messages', ['suspend', 'asleep', 'tick', 'resume']],
  ['both messages late', ['asleep', 'tick', 'suspend', 'resume']],
  ['both messages of the waking', ['asleep', 'suspendTimedLate', 'resume', 'tick']],
  ['the tick, then both of the waking', ['asleep', 'tick', 'suspendTimedLate', 'resume']],
  ['the waking alone', ['asleep', 'resume', 'tick']],
  ['the tick, then the waking alone', ['asleep', 'tick', 'resume']],
];

test.each(
  ORDERS.flatMap(([name, order]) =>
    [true, false].flatMap((connected) =>
      [SHORT, LONG].map((away) => [name, connected, away, order] as const),
    ),
  ),
)(
  'one sleep is decided once: %s, connected %s, away %i ms',
  async (_name, connected, away, order) => {
    const bench = createHostBench();
    await bench.goLive();
    await bench.record(1);
    if (!connected) {
      bench.lastTry().ended({ how: 'lost', why: 'the line went' });
      bench.lastTry().ended({ how: 'notReached', why: 'no line' });
    }
    const lostAt = bench.clocks.wall;
    sleepAndWake(bench, away, order);
    bench.tick(2);
    const status = bench.host.status();
    expect(status).toMatchObject({
      phase: 'resuming',
      sendingToWowza: false,
      stoppedAt: lostAt,
      answerWanted: { because: 'slept', lostAtClock: lostAt },
    });
    expect(status.beganAgainAt > 0).toBe(away === SHORT);
    expect(status.answerWanted?.backAtClock).toBeGreaterThanOrEqual(lostAt + away);
    expect(bench.lines.filter((line) => line.startsWith('a sleep found'))).toHaveLength(1);
    expect(bench.windowShown.length).toBeGreaterThan(0);
  },
);

test('after a short sleep, only what is recorded since the waking is in doubt', async () => {
  const bench = createHostBench();
  await bench.goLive();
  await bench.record(1);
  bench.host.power('suspend', bench.clocks.wall, 1);
  await bench.record(1);
  bench.pass(SHORT);
  const wokeAt = bench.clocks.wall;
  bench.host.power('resume', wokeAt, 2);
  await bench.record(1);
  expect(bench.host.status().unconfirmedSince).toBe(wokeAt);
  // A program that is lost cuts the recording in two, and takes nothing out of doubt.
  bench.programs.failTheEncoder();
  bench.tick(5);
  await bench.record(1);
  expect(bench.said('recording to part-4.aac')).toBe(true);
  expect(bench.host.status().unconfirmedSince).toBe(wokeAt);
});

test('after a long sleep, neither a nap nor what the encoder still held is recorded or asked about', async () => {
  const bench = createHostBench();
  await bench.goLive();
  await bench.record(1);
  bench.host.power('suspend', bench.clocks.wall, 1);
  bench.programs.readFrames(47.5);
  await until('the moments before the sleep', () => bench.host.status().recordedSeconds === 2);
  for (const away of [LONG, SHORT]) sleepAndWake(bench, away, ['suspend', 'asleep', 'resume']);
  expect(bench.host.status()).toMatchObject({
    phase: 'resuming',
    beganAgainAt: 0,
    unconfirmedSince: 0,
  });
  bench.host.stop(false, 'broadcastPage');
  await bench.over();
  expect((await bench.notes()).parts).toHaveLength(2);
  expect(bench.said('ACCOUNTED FOR')).toBe(false);
});

test('a waking told alone is a sleep of its own, also after a sleep whose waking was never told', async () => {
  const bench = createHostBench();
  await bench.goLive();
  await bench.record(1);
  bench.host.power('suspend', bench.clocks.wall, 1);
  bench.pass(SHORT);
  bench.tick();
  await bench.host.carryOnAfterTheQuestion(MEETING_TO_PREPARE);
  bench.lastTry().accepted();
  expect(bench.host.status()).toMatchObject({ phase: 'live', link: 'connected' });
  const lostAtClock = bench.clocks.wall;
  bench.pass(SHORT);
  bench.host.power('resume', bench.clocks.wall, 2);
  expect(bench.host.status()).toMatchObject({ phase: 'resuming', answerWanted: { lostAtClock } });
});

test('an answer ends a sleep whose waking was never told: no later gap is taken for its waking', async () => {
  const bench = createHostBench();
  await bench.goLive();
  bench.host.power('suspend', bench.clocks.wall, 1);
  await bench.host.carryOnAfterTheQuestion(MEETING_TO_PREPARE);
  bench.lastTry().accepted();
  bench.tick(LONG / 1000);
  bench.pass(SHORT);
  bench.tick();
  expect(bench.host.status().phase).toBe('live');
  await bench.record(1);
});

test('a connection that takes its time to close is never told as one that is up', async () => {
  const publishers = createScriptedPublishers();
  const bench = createHostBench({
    makePublisher: (...given) => ({ ...publishers.makePublisher(...given), stop() {} }),
  });
  await bench.host.prepare(MEETING_TO_PREPARE);
  publishers.lastTry().accepted();
  bench.host.goLive();
  bench.host.power('suspend', bench.clocks.wall, 1);
  bench.tick();
  expect(bench.host.status()).toMatchObject({ phase: 'resuming', link: 'connecting' });

  const answered = bench.host.carryOnAfterTheQuestion(MEETING_TO_PREPARE);
  bench.vorbelsSaysOfTheStream({});
  bench.tick();
  expect(bench.host.status()).toMatchObject({ phase: 'live', link: 'connecting', attempt: 1 });
  publishers.lastTry().ended({ how: 'stopped', wowzaAnsweredTheStop: false });
  await answered;
  expect(publishers.tries).toHaveLength(2);
  publishers.lastTry().accepted();
  expect(bench.host.status().link).toBe('connected');
  void bench.host.stopEverything('the test is over');
  await until('the last try', () => bench.said('the recorder stopped'));
  publishers.lastTry().ended({ how: 'stopped', wowzaAnsweredTheStop: false });
});

test('a broadcast that is only prepared ends with a sleep told while it was being prepared', async () => {
  const choice = Promise.withResolvers<SourceChoice>();
  const bench = createHostBench({ chooseTheSource: () => choice.promise });
  const preparing = bench.host.prepare(MEETING_TO_PREPARE);
  bench.host.power('suspend', bench.clocks.wall, 1);
  bench.host.power('resume', bench.clocks.wall, 2);
  expect(bench.tries).toHaveLength(0);
  choice.resolve({ source: THE_TONE });
  expect(await preparing).toEqual({ ok: true });
  await bench.over();
  expect(bench.told.at(-2)).toMatchObject({ phase: 'idle', ended: 'stopped' });
});

test('the room recorded alone goes on through a sleep, in a new part and with no question', async () => {
  const bench = createHostBench();
  await bench.host.recordOnly('abc');
  await bench.record(1);
  sleepAndWake(bench, LONG, ['suspend', 'asleep', 'resume', 'tick']);
  await bench.record(1);
  expect(bench.host.status()).toMatchObject({ phase: 'recordingOnly', answerWanted: null });
  await expect
    .poll(() => bench.notes())
    .toMatchObject({
      powerEventsTakenIn: 2,
      parts: [{ confirmed: true }, { confirmed: true }],
    });
});

test('a computer about to go down is only noted, as another program can refuse it', async () => {
  const bench = createHostBench();
  await bench.goLive();
  bench.host.power('sessionEnding', BENCH_OPENS_AT_CLOCK, 7);
  expect(bench.host.status()).toMatchObject({ phase: 'live', answerWanted: null });
  await expect
    .poll(() => bench.notes())
    .toMatchObject({
      powerEventsTakenIn: 7,
      toldOf: { what: 'computerGoingDown', atClock: BENCH_OPENS_AT_CLOCK },
    });
});

test('a power event while a broadcast ends is asked about only if that meeting is carried on', async () => {
  const bench = createHostBench();
  await bench.goLive();
  void bench.host.stopEverything('the app is quitting');
  bench.host.power('shutdown', BENCH_OPENS_AT_CLOCK, 7);
  await bench.over();
  expect(await bench.notes()).toMatchObject({ state: 'live', powerEventsTakenIn: 0, toldOf: null });
  bench.pass(1000);
  await bench.goLive();
  await expect.poll(() => bench.notes()).toMatchObject({ powerEventsTakenIn: 7 });
});
