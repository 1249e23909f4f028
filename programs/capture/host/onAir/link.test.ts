import { expect, test } from 'vitest';
import { MEETING_TO_PREPARE, createHostBench } from '../../../../testing/benches/hostBench.ts';
import type { PublishEnding } from '../../rtmp/publishing.ts';

const REFUSED = { how: 'refused', wowzaSaid: 'not you' } as const;
const LOST = { how: 'lost', why: 'the line went' } as const;

test.each<[string, boolean, PublishEnding, 'ends refused' | 'goes on']>([
  ['a credential refused', false, { ...REFUSED, refusal: 'credentialWrong' }, 'ends refused'],
  ['one refused later', true, { ...REFUSED, refusal: 'credentialNeeded' }, 'ends refused'],
  ['another refusal', false, { ...REFUSED, refusal: 'other' }, 'ends refused'],
  ['another refusal later', true, { ...REFUSED, refusal: 'other' }, 'goes on'],
  ['no way to Wowza', false, { how: 'notReached', why: 'no line' }, 'goes on'],
])('%s while prepared: the broadcast %s', async (_what, later, ending, outcome) => {
  const bench = createHostBench();
  if (later) {
    await bench.prepare();
    bench.lastTry().ended(LOST);
  } else {
    await bench.host.prepare(MEETING_TO_PREPARE);
  }
  bench.lastTry().ended(ending);
  if (outcome === 'ends refused') {
    await bench.over();
    expect(bench.told.at(-2)).toMatchObject({ phase: 'idle', ended: 'refused' });
    return;
  }
  bench.tick();
  expect(bench.told.at(-1)).toMatchObject({ phase: 'prepared', ended: null });
});

test('however often the link comes and goes, a loss lasts until the meeting is on air again', async () => {
  const bench = createHostBench();
  await bench.goLive();
  bench.tick(21);
  bench.vorbelsSaysOfTheStream({});
  const lostAt = bench.clocks.wall;
  const attempts: number[] = [];
  const noteTheAttempt = () => attempts.push(bench.host.status().attempt);

  // The link tries again at once, then after a tick, then after two.
  bench.lastTry().ended(LOST);
  noteTheAttempt();
  bench.lastTry().ended({ how: 'notReached', why: 'no line' });
  noteTheAttempt();
  bench.tick();
  noteTheAttempt();
  bench.vorbelsSaysOfTheStream({ state: 'interrupted' });
  bench.lastTry().accepted();
  noteTheAttempt();
  bench.lastTry().ended(LOST);
  bench.tick(5);
  bench.lastTry().accepted();
  expect(attempts).toEqual([1, 2, 2, 0]);
  expect(bench.host.status()).toMatchObject({ link: 'connected', lostAt, backOnAirAt: 0 });

  bench.tick(89);
  bench.pass(600);
  bench.vorbelsSaysOfTheStream({});
  expect(bench.host.status()).toMatchObject({
    onAir: 'onAir',
    lostAt: 0,
    backOnAirAt: lostAt + 95_600,
    lostForSeconds: 95,
  });
});

test('after a reconnect, On air waits for an answer to a question asked since', async () => {
  const bench = createHostBench();
  await bench.goLive();
  bench.tick(21);
  bench.vorbelsSaysOfTheStream({});
  const connectAgain = () => {
    bench.lastTry().ended(LOST);
    bench.tick();
    bench.lastTry().accepted();
  };
  connectAgain();
  expect(bench.host.status()).toMatchObject({ link: 'connected', onAir: 'notConfirmed' });
  bench.vorbelsSaysOfTheStream({}, connectAgain);
  expect(bench.host.status().onAir).toBe('notConfirmed');
  bench.vorbelsSaysOfTheStream({});
  expect(bench.host.status().onAir).toBe('onAir');
});

test('listeners are said to have missed neither more nor less than they did', async () => {
  const bench = createHostBench();
  await bench.goLive();
  const backOnAir = () => {
    bench.tick(21);
    bench.vorbelsSaysOfTheStream({});
    return bench.host.status();
  };
  backOnAir();
  // In a pause they miss nothing.
  bench.host.pause();
  bench.lastTry().ended(LOST);
  bench.tick(2);
  bench.lastTry().accepted();
  bench.tick(3600);
  bench.host.endThePause(false);
  expect(backOnAir()).toMatchObject({ onAir: 'onAir', lostAt: 0, backOnAirAt: 0 });

  bench.lastTry().ended(LOST);
  bench.tick(10);
  bench.host.pause();
  bench.lastTry().accepted();
  bench.tick(3600);
  bench.host.endThePause(false);
  expect(backOnAir()).toMatchObject({ onAir: 'onAir', lostForSeconds: 31 });

  // A connection whose line is dead seems to be up for minutes.
  const { counts } = bench.lastTry();
  Object.assign(counts, { acknowledgements: 1, bytesAcknowledged: 4096 });
  bench.tick();
  counts.bytesSent = 100_000;
  bench.tick(720);
  bench.lastTry().ended(LOST);
  bench.lastTry().accepted();
  expect(backOnAir()).toMatchObject({ onAir: 'onAir', lostForSeconds: 741 });
});
