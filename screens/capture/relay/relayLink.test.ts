import { setImmediate as settled } from 'node:timers/promises';
import { expect, test, vi } from 'vitest';
import { createHandTimers } from '../../../testing/handTimers.ts';
import { createRelayLink } from './relayLink.ts';
import type { RelaySocketListener } from './relaySocket.ts';

const RECORDER = 2;

/** Opens a link to a relay that says only what the test has it say. */
function openLink(how: 'open' | 'openAgain' = 'open') {
  const timers = createHandTimers();
  const sockets: (RelaySocketListener & { sent: unknown[]; isOpen: boolean })[] = [];
  const told: unknown[] = [];
  const signedIn = { token: null as string | null, helloWith: [] as unknown[] };
  const link = createRelayLink({
    address: 'ws://relay/capture',
    hello: { broadcast: 'b', council: 'abc', meetingId: 7, token: 'token', recorder: RECORDER },
    currentToken: async () => signedIn.token,
    timers,
    listener: {
      connectedChanged: (isConnected) => told.push(isConnected),
      status: (status) => told.push(status),
      wowzaLink: (state) => told.push(state),
      refused: (why) => told.push(why),
    },
    openSocket(_address, listener) {
      const sent: unknown[] = [];
      const socket = { ...listener, sent, isOpen: true };
      sockets.push(socket);
      return {
        send: (message) => {
          if (typeof message !== 'string') {
            sent.push(new DataView(message.buffer).getUint32(0));
            return;
          }
          const { type, token } = JSON.parse(message);
          sent.push(type);
          if (type === 'hello') signedIn.helloWith.push(token);
        },
        close: () => void (socket.isOpen = false),
      };
    },
  });
  const opened = link[how]().then(
    () => 'opened',
    (failure: Error) => failure.message,
  );
  const last = () => {
    const socket = sockets.at(-1);
    if (!socket) throw new Error('There is no socket');
    return socket;
  };
  const say = (message: object) => last().said(JSON.stringify(message));
  return {
    link,
    opened,
    timers,
    sockets,
    told,
    signedIn,
    last,
    say,
    welcome(next = 0, takesPause = true) {
      last().opened();
      say({ type: 'welcome', next, takesPause });
    },
    sendChunks(count: number) {
      for (let sent = 0; sent < count; sent += 1) link.send(new Uint8Array([1]));
    },
  };
}

type Answer = (relay: ReturnType<typeof openLink>) => void;

const numbers = (from: number, to: number) =>
  Array.from({ length: to - from + 1 }, (_, place) => from + place);

test('the window is counted from the oldest chunk that is not acknowledged', () => {
  const { link, welcome, last, say, sendChunks } = openLink();
  sendChunks(300);
  welcome();
  expect(last().sent).toEqual(['hello', ...numbers(0, 255)]);
  say({ type: 'ack', recorder: 1, next: 50 });
  expect(link.chunksWaiting()).toBe(300);
  say({ type: 'ack', recorder: RECORDER, next: 10 });
  expect(last().sent.slice(257)).toEqual(numbers(256, 265));
});

test('after a loss it goes on from the chunk that the relay wants, live and paused', () => {
  const { link, welcome, last, sockets, timers, told, sendChunks } = openLink();
  welcome();
  sendChunks(60);
  link.goLive();
  link.paused(true);
  last().closed();
  for (const [delay, attempt] of [0, 1000, 2000, 5000, 10_000, 10_000].entries()) {
    timers.pass(attempt - 1);
    expect(sockets).toHaveLength(delay + 1);
    timers.pass(1);
    expect(sockets).toHaveLength(delay + 2);
    if (delay < 5) last().closed();
  }
  welcome(50);
  expect(last().sent).toEqual(['hello', ...numbers(50, 59), 'goLive', 'paused']);
  expect(told).toEqual([true, false, true]);
  last().closed();
  timers.pass(0);
  welcome(60, false);
  expect(last().sent).toEqual(['hello', 'goLive']);
});

test('after a new sign-in during the broadcast, the link connects again with the new token', async () => {
  const { opened, welcome, last, timers, signedIn } = openLink();
  welcome();
  await opened;
  signedIn.token = 'a newer token';
  last().closed();
  timers.pass(0);
  await Promise.resolve();
  welcome();
  expect(signedIn.helloWith).toEqual(['token', 'a newer token']);
});

test.each([
  'vorbelsNotAnswering',
  // Nobody is signed in at this moment.
  'notThisCouncil',
])('a refusal ends the link, unless it is %s in mid-broadcast', async (why) => {
  const first = openLink();
  first.say({ type: 'refused', why });
  expect(await first.opened).toBe(why);

  const { welcome, say, last, timers, sockets, told } = openLink();
  welcome();
  last().closed();
  timers.pass(0);
  say({ type: 'refused', why });
  timers.pass(1000);
  expect(sockets).toHaveLength(3);
  say({ type: 'refused', why: 'noLongerLive' });
  expect(told).toEqual([true, false, 'noLongerLive']);
  timers.pass(60_000);
  expect(sockets).toHaveLength(3);
});

test('opening fails when no welcome comes in time, however often it was tried', async () => {
  const { opened, last, timers, sockets } = openLink();
  for (let seconds = 0; seconds < 15; seconds += 1) {
    last().closed();
    timers.pass(1000);
  }
  expect(await opened).toBe('noAnswer');
  const tried = sockets.length;
  timers.pass(60_000);
  expect(sockets).toHaveLength(tried);
});

test.each<[string, Answer]>([
  ['is away', ({ last }) => last().closed()],
  ['got no answer of vorbels', ({ say }) => say({ type: 'refused', why: 'vorbelsNotAnswering' })],
  ['says nothing', ({ timers }) => timers.pass(15_000)],
])('what a relay had before goes on though it %s', async (_, fails) => {
  const relay = openLink('openAgain');
  const { link, opened, last, timers, welcome, sendChunks } = relay;
  fails(relay);
  expect([await opened, link.isConnected(), link.takesPause()]).toEqual(['opened', false, true]);
  link.goLive();
  sendChunks(2);
  timers.pass(30_000);
  last().closed();
  timers.pass(10_000);
  welcome();
  expect(last().sent).toEqual(['hello', 0, 1, 'goLive']);
});

test.each([
  ['wants the oldest that is held', 10, true],
  ['forgot what it had', 0, false],
])('the sound is taken by a relay that %s: %i', (_, next, soundTaken) => {
  const { welcome, last, say, timers, told, sendChunks } = openLink();
  welcome();
  sendChunks(20);
  say({ type: 'ack', recorder: RECORDER, next: 10 });
  last().closed();
  timers.pass(0);
  welcome(next);
  say({ type: 'status', onAir: 'onAir' });
  expect(told.at(-1)).toMatchObject({ soundTaken });
});

test('a connection on which nothing arrives for long is given up', () => {
  const { welcome, sendChunks, timers, sockets, told } = openLink();
  welcome();
  timers.pass(60_000);
  expect(sockets).toHaveLength(1);
  sendChunks(1);
  timers.pass(30_000);
  expect(told).toEqual([true, false]);
  expect(sockets).toHaveLength(2);
});

test.each<[string, number | null, Answer]>([
  ['all', 3, ({ say }) => say({ type: 'stopped', kept: [{ recorder: RECORDER, chunks: 3 }] })],
  [
    'another recorder',
    0,
    ({ say }) => say({ type: 'stopped', kept: [{ recorder: 1, chunks: 9 }] }),
  ],
  ['nothing', null, ({ timers }) => timers.pass(10_000)],
])('a stop is answered with %s', async (_, kept, answer) => {
  const relay = openLink();
  relay.welcome();
  relay.sendChunks(3);
  const finished = relay.link.finish();
  expect(relay.last().sent).not.toContain('stop');
  relay.say({ type: 'ack', recorder: RECORDER, next: 3 });
  await vi.waitFor(() => expect(relay.last().sent.at(-1)).toBe('stop'));
  answer(relay);
  expect(await finished).toBe(kept);
  expect(relay.last().isOpen).toBe(false);
});

test('a stop that was lost with its connection is sent again, and the meeting is not put back on air', async () => {
  const { link, welcome, last, say, timers } = openLink();
  welcome();
  link.goLive();
  const finished = link.finish();
  last().closed();
  timers.pass(0);
  welcome();
  expect(last().sent).toEqual(['hello', 'stop']);
  say({ type: 'stopped', kept: [] });
  expect(await finished).toBe(0);
});

test.each<[string, number, boolean, number | null]>([
  ['of a loss, which are nowhere else', 60, true, 60],
  ['that are its last', 9, true, null],
  ['of a meeting that never went live', 60, false, null],
  ['all sent', 0, true, null],
])('a stop without a relay, with chunks %s', async (_, chunks, isLive, kept) => {
  const { link, opened, welcome, last, say, timers, sockets, sendChunks } = openLink();
  welcome();
  await opened;
  if (isLive) link.goLive();
  for (const seconds of [0, 1, 2, 5]) {
    last().closed();
    timers.pass(seconds * 1000);
  }
  last().closed();
  sendChunks(chunks);
  const tried = sockets.length;
  const finished = link.finish();
  expect(sockets).toHaveLength(tried + 1);
  for (let minutes = 0; minutes < 40; minutes += 1) {
    last().closed();
    timers.pass(60_000);
    await settled();
  }
  if (kept !== null) {
    welcome();
    say({ type: 'ack', recorder: RECORDER, next: chunks });
    await vi.waitFor(() => expect(last().sent.at(-1)).toBe('stop'));
    say({ type: 'stopped', kept: [{ recorder: RECORDER, chunks }] });
  }
  expect(await finished).toBe(kept);
  expect(link.chunksWaiting()).toBe(kept === null ? chunks : 0);
});
