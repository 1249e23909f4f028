/*
 * Plays both sides of the link made by `createWowzaLink`: a test asks for things through `link`
 * and answers as Wowza through `wowza()`. Ticks are moved by hand and milliseconds by vitest's
 * fake timers, so a wait can be checked to its last step. State changes with their reasons and log
 * lines go into one list, `told`, in the order they came. Each test calls `startLink` first and so
 * has a link of its own.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import type { SoundFrame } from '../../shared/sound/soundFormat.ts';
import { createHandTicks } from '../../../testing/handTicks.ts';
import type { PublishEnding, PublisherListener } from '../rtmp/publishing.ts';
import type { NetworkAddress } from './networkAddresses.ts';
import { NOTHING_COUNTED } from './publisherThread.ts';
import { createWowzaLink } from './wowzaLink.ts';

const REFUSED: PublishEnding = { how: 'refused', refusal: 'other', wowzaSaid: 'no' };
const NOT_REACHED: PublishEnding = { how: 'notReached', why: 'no route' };
const LOST: PublishEnding = { how: 'lost', why: 'cut' };
const STOPPED: PublishEnding = { how: 'stopped', wowzaAnsweredTheStop: true };
const FRAME: SoundFrame = { number: 0, sound: new Uint8Array(1), from: 'room' };

/** A link whose tries end as the test says: `wowza()` is the try under way, as Wowza meets it. */
function startLink() {
  // The link is given no `timers`, so its 6000 ms waits run on the default ones. The clock is
  // faked before the link can set a wait.
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const tries: (PublisherListener & { stops: number; framesSent: number })[] = [];
  const told: string[] = [];
  const addresses: NetworkAddress[] = [
    { interfaceName: 'lo', address: '127.0.0.1', internal: true },
    { interfaceName: 'wifi', address: '10.0.0.2', internal: false },
  ];
  const ticks = createHandTicks();
  const link = createWowzaLink({
    makePublisher(listener) {
      // The link's callbacks and the test's counters share one object, which joins `tries` at
      // `begin`, so the length of `tries` is the number of tries begun.
      const attempt = { ...listener, stops: 0, framesSent: 0 };
      return {
        begin: () => void tries.push(attempt),
        send: () => void (attempt.framesSent += 1),
        // A stop is counted and ends nothing: the test decides when `ended` comes, or leaves it
        // out to play a publisher that stays silent.
        stop: () => void (attempt.stops += 1),
        counts: () => ({ ...NOTHING_COUNTED, framesSent: attempt.framesSent }),
      };
    },
    ticks,
    listener: {
      changed: (state, reason) => void told.push(`${state}: ${reason}`),
      log: (line) => void told.push(line),
    },
    readNetworkAddresses: () => addresses,
  });
  const wowza = () => {
    const latest = tries.at(-1);
    if (!latest) throw new Error('no try has been made');
    return latest;
  };
  return { link, ticks, tries, told, addresses, wowza };
}

test('what fails is tried again at once, then after 1, 2, 5 and every 10 seconds', () => {
  const { link, ticks, tries, told, wowza } = startLink();
  link.open();
  const waits: number[] = [];
  for (let failure = 1; failure <= 7; failure += 1) {
    const made = tries.length;
    wowza().ended(NOT_REACHED);
    let waited = 0;
    // A try made within `ended` is already in `tries` here, so the loop does not run and the wait
    // counts as 0.
    for (; tries.length === made; waited += 1) ticks.tick();
    waits.push(waited);
  }
  expect(waits).toEqual([0, 1, 2, 5, 10, 10, 10]);
  expect(told.slice(0, 3)).toEqual([
    'connecting: try 1',
    'try 1 ended (Wowza was not reached: no route); trying again at once',
    'retrying: Wowza was not reached: no route; trying again in 1 s',
  ]);
});

test.each([
  { ticksAccepted: 10, nextAfter: 0 },
  { ticksAccepted: 9, nextAfter: 2 },
])('a connection that held $ticksAccepted s is followed after $nextAfter s', (row) => {
  const { link, ticks, tries, wowza } = startLink();
  link.open();
  wowza().ended(NOT_REACHED);
  wowza().ended(NOT_REACHED);
  ticks.tick();
  wowza().accepted();
  // Ten ticks after acceptance clear the two earlier failures, so the loss counts as the first in
  // a row and is followed at once. After nine it is the third, which waits 2 ticks.
  ticks.tick(row.ticksAccepted);
  wowza().ended(LOST);
  const made = tries.length + (row.nextAfter === 0 ? 0 : 1);
  ticks.tick(row.nextAfter);
  expect(tries).toHaveLength(made);
  expect(link.state()).toBe('connecting');
});

test('a refusal is final only before any acceptance, and only if the opening said so', () => {
  const { link, tries, wowza } = startLink();
  link.open();
  wowza().ended(REFUSED);
  expect(link.state()).toBe('refused');
  link.open('triedAgain');
  wowza().ended(REFUSED);
  expect(tries).toHaveLength(3);
  link.makeNoMoreTries();
  // Whether more tries are wanted is looked at before the refusal is, so this ends as closed and
  // not as refused.
  wowza().ended(REFUSED);
  expect(link.state()).toBe('closed');

  link.open();
  wowza().accepted();
  wowza().ended(LOST);
  // This opening makes a refusal final, but the earlier acceptance lifts that. It is the second
  // failure in a row, so the link waits 1 s in `retrying`.
  wowza().ended(REFUSED);
  expect(link.state()).toBe('retrying');
});

test.each([
  { ending: REFUSED, state: 'refused' },
  { ending: NOT_REACHED, state: 'closed' },
] as const)('the one try of a test ends the opening: $state', ({ ending, state }) => {
  const { link, ticks, tries, told, wowza } = startLink();
  link.open('final', 'one');
  wowza().ended(ending);
  ticks.tick(20);
  expect(link.state()).toBe(state);
  expect(tries).toHaveLength(1);
  expect(told.at(-1)).toBe(`${state}: ${link.describe(ending)}; it was the one try`);
});

test('a new network cuts the wait short, and one that leads nowhere does not', () => {
  const { link, ticks, tries, told, addresses, wowza } = startLink();
  link.open();
  // The first failure is followed at once, the next two after 1 and 2 ticks, which pass here. The
  // fourth leaves a wait of 5 with four tries made.
  for (let failure = 0; failure < 4; failure += 1) {
    wowza().ended(NOT_REACHED);
    if (failure > 0 && failure < 3) ticks.tick(failure);
  }
  ticks.tick();
  addresses.pop();
  for (const address of ['169.254.1.1', 'fe80::1', 'febf::1']) {
    addresses.push({ interfaceName: 'cable', address, internal: false });
  }
  ticks.tick();
  expect(tries).toHaveLength(4);
  addresses.push({ interfaceName: 'cable', address: '10.0.0.2', internal: false });
  // Three of the 5 ticks are now gone, hence the 2 s in the log line. Addresses are compared with
  // those of the tick before, not with those from the start of the wait.
  ticks.tick();
  expect(tries).toHaveLength(5);
  expect(told).toContain('a network has appeared (cable 10.0.0.2): trying again now, not in 2 s');
});

test('connecting again ends the accepted try first, and then makes the next at once', () => {
  const { link, tries, told, wowza } = startLink();
  link.open();
  link.connectAgain('nothing arrives');
  expect(told.at(-1)).toBe(
    'asked to connect again (nothing arrives) with no accepted try under way: not done',
  );
  wowza().accepted();
  link.send(FRAME);
  link.connectAgain('nothing arrives');
  // A try that is being replaced takes no frames, so this second request is only logged and the
  // publisher is not stopped twice. The frame after it counts as one with no connection.
  link.connectAgain('nothing arrives');
  link.send(FRAME);
  expect(tries.map(({ stops }) => stops)).toEqual([1]);
  expect(link.state()).toBe('connecting');
  wowza().ended(STOPPED);
  expect(tries).toHaveLength(2);

  wowza().accepted();
  link.send(FRAME);
  link.connectAgain('still nothing');
  vi.advanceTimersByTime(5999);
  expect(tries).toHaveLength(2);
  vi.advanceTimersByTime(1);
  expect(tries).toHaveLength(3);
  // A late word from the try that was let go: its number is no longer the current one, so the
  // third try is left alone.
  tries[1]?.ended(LOST);
  wowza().accepted();
  expect(link.state()).toBe('connected');
  expect(link.counts()).toMatchObject({ attempts: 3, framesSent: 2, framesWithNoConnection: 1 });
});

test('a close gives the ending of the try under way, and may be asked twice', async () => {
  const { link, told, wowza } = startLink();
  expect(await link.close()).toBeNull();
  link.open();
  // Both calls get the same promise, so the publisher is stopped once and both learn the same
  // ending.
  const closes = [link.close(), link.close()];
  wowza().accepted();
  link.open();
  expect(told.at(-1)).toBe('asked to open while a close is under way: not done');
  expect(link.sendsFramesNow()).toBe(false);
  wowza().ended(STOPPED);
  expect(await Promise.all(closes)).toEqual([STOPPED, STOPPED]);
  expect(wowza().stops).toBe(1);
  expect(told.at(-1)).toBe('closed: stopped, and Wowza answered the stop');
});

test('a close during a replacement ends it, whether or not the try ever answers', async () => {
  const { link, tries, told, wowza } = startLink();
  link.open();
  wowza().accepted();
  link.connectAgain('nothing arrives');
  vi.advanceTimersByTime(3000);
  const closed = link.close();
  // The replacement's own wait would run out now, at 6000 ms, but the close cancelled it and began
  // a full wait at 3000. So the close is over at 9000, and no second try is made.
  vi.advanceTimersByTime(3000);
  expect(link.state()).toBe('connecting');
  vi.advanceTimersByTime(3000);
  expect(await closed).toBeNull();
  expect(told.at(-1)).toBe("closed: closed without the publisher's word");
  expect(tries).toHaveLength(1);

  link.open();
  wowza().accepted();
  expect(link.sendsFramesNow()).toBe(true);
  link.connectAgain('once more');
  const closedAgain = link.close();
  // A close under way is told of the ending before the replacement is considered, so no further
  // try follows.
  wowza().ended(STOPPED);
  expect(await closedAgain).toEqual(STOPPED);
  expect(tries).toHaveLength(2);
});

test('when no more tries are wanted, the one under way goes on and no other follows', () => {
  const { link, ticks, tries, told, wowza } = startLink();
  link.open();
  link.makeNoMoreTries();
  link.open();
  expect(told.at(-1)).toContain('asked to open while a try is still at work');
  wowza().accepted();
  expect(link.sendsFramesNow()).toBe(true);
  wowza().ended(LOST);
  expect(told.at(-1)).toBe('closed: the connection was lost: cut; no more tries are being made');
  link.open();
  wowza().ended(NOT_REACHED);
  // The failure before was followed at once; this one leaves a wait of 1 s, which
  // `makeNoMoreTries` drops.
  wowza().ended(NOT_REACHED);
  link.makeNoMoreTries();
  ticks.tick(5);
  expect(link.state()).toBe('closed');
  expect(tries).toHaveLength(3);
});
