/** Publishing as a broadcast does it: the real sending thread, against a server on loopback. */
import { createServer, type AddressInfo, type Socket } from 'node:net';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { build } from 'vite';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { StreamingServerOptions } from '../../practice/streaming/streaming.ts';
import { startStreamingServer } from '../../practice/streaming/streamingServer.ts';
import {
  startPublisherThread,
  type PublisherThread,
} from '../../programs/capture/sending/publisherThread.ts';
import { createWowzaLink } from '../../programs/capture/sending/wowzaLink.ts';
import type { PublisherOptions } from '../../programs/capture/rtmp/publisherOptions.ts';
import type { PublishEnding } from '../../programs/capture/rtmp/publishing.ts';
import { millisecondsBeforeFrame } from '../../programs/shared/sound/soundFormat.ts';
import { waysFrom } from '../../programs/shared/ways/proxyAnswer.ts';
import { certificateFor } from '../../testing/servers/certificate.ts';
import { startConnectProxy } from '../../testing/servers/connectProxy.ts';
import { createHandTicks } from '../../testing/handTicks.ts';
import { portOf } from '../../testing/servers/listening.ts';
import { temporaryFolder } from '../../testing/temporaryFolder.ts';
import { until } from '../../testing/until.ts';

/**
 * The password has a letter outside ASCII and signs that mean something in an address, so a slip
 * in escaping it would fail the login.
 */
const CREDENTIAL = { user: 'officer', password: 'pä@ss/+1' };

/**
 * The built thread is used: started from its source, each would have Node.js strip the types in
 * WebAssembly, and V8 crashes now and then as threads that do so come and go by the dozen.
 */
const BUILT_THREAD = new URL('../../out/sendingThread.js', import.meta.url);

/**
 * Gives a thread that ends with the test, and the lines it logs about itself. What a single
 * attempt logs is kept by `publish` instead.
 */
function startThread(start = startTheBuiltThread) {
  const lines: string[] = [];
  const thread = start((line) => void lines.push(line));
  onTestFinished(() => thread.end());
  return { thread, lines };
}

function startTheBuiltThread(log: (line: string) => void): PublisherThread {
  return startPublisherThread(log, BUILT_THREAD);
}

async function startServer(options: StreamingServerOptions = {}) {
  const server = await startStreamingServer(options);
  onTestFinished(() => server.close());
  return server;
}

/**
 * Begins one attempt at once and turns its callbacks into promises. `accepted` never settles if
 * the attempt fails first, so a test that expects a failure waits for `ended`.
 */
function publish(
  { makePublisher }: PublisherThread,
  { port, insideTls = false }: { port: number; insideTls?: boolean },
  options: PublisherOptions = {},
) {
  const accepted = Promise.withResolvers<void>();
  const ended = Promise.withResolvers<PublishEnding>();
  const lines: string[] = [];
  const publisher = makePublisher(
    { host: 'localhost', port, insideTls, application: 'live', streamName: 'council' },
    CREDENTIAL,
    {
      accepted: accepted.resolve,
      acknowledged: () => {},
      ended: ended.resolve,
      log: (line) => void lines.push(line),
    },
    options,
  );
  // Every byte of a frame is its number, which lets a test tell from the first byte which frame
  // arrived. Bytes wrap at 256, so frame 300 is filled with 44.
  const give = (frames: number, bytes = 170) => {
    for (let number = 0; number < frames; number += 1) {
      publisher.send({ number, sound: new Uint8Array(bytes).fill(number), from: 'room' });
    }
  };
  publisher.begin();
  return { publisher, give, accepted: accepted.promise, ended: ended.promise, lines };
}

// `through` is the end of the line logged when the connection opens. The proxy's port differs from
// run to run, so that text stops at the colon.
test.each([
  { over: 'rtmp', insideTls: false, through: 'no TLS' },
  { over: 'rtmps', insideTls: true, through: 'TLSv1.3' },
  { over: 'rtmps and a proxy', insideTls: true, through: 'TLSv1.3, through the proxy 127.0.0.1:' },
])('the frames arrive as they were given, over $over', async ({ over, insideTls, through }) => {
  const certificate = certificateFor();
  // The proxy runs in every case. Plain rtmp is offered it too, and must leave it alone.
  const proxy = await startConnectProxy();
  const server = await startServer({
    credential: CREDENTIAL,
    ...(insideTls && { certificate }),
  });
  const { thread } = startThread();
  const { publisher, give, accepted, ended, lines } = publish(
    thread,
    { port: server.port, insideTls },
    {
      authorities: [certificate.certificate],
      ways: waysFrom(over === 'rtmps' ? 'DIRECT' : proxy.answer),
    },
  );
  await accepted;
  give(90);
  // Stopping right after the frames shows that a stop lets those still waiting go out first: all
  // 90 must count as sent.
  publisher.stop();
  expect(await ended).toEqual({ how: 'stopped', wowzaAnsweredTheStop: true });
  expect(publisher.counts()).toMatchObject({ framesSent: 90, framesNotSent: 0 });
  expect(server.faults).toEqual([]);
  expect(server.published).toHaveLength(1);
  const [stream] = server.published;
  expect(stream?.ended).toBe('stopped');
  // Timestamps follow from the frame numbers alone, not from the moment of sending, since all 90
  // are given in one go.
  expect(stream?.frames.map(({ timestamp, body }) => [timestamp, body.length, body[0]])).toEqual(
    Array.from({ length: 90 }, (_, number) => [millisecondsBeforeFrame(number), 170, number]),
  );
  // With a credential one attempt takes three connections, and each of them goes through the
  // proxy.
  expect(proxy.asked).toHaveLength(through.includes('proxy') ? 3 : 0);
  expect(lines[0]).toContain(
    `connection 1 of this attempt is open: localhost:${server.port}, ${through}`,
  );
  // Looks for the plain tail of the password, which must not reach the log.
  expect(lines.join('\n')).not.toContain('ss/+1');
});

test('a server that nobody vouches for is told nothing, whatever the environment says', async () => {
  // With this value Node.js accepts any certificate by default, so the refusal below has to come
  // from the sending code's own setting.
  vi.stubEnv('NODE_TLS_REJECT_UNAUTHORIZED', '0');
  onTestFinished(() => void vi.unstubAllEnvs());
  const proxy = await startConnectProxy();
  const server = await startServer({ certificate: certificateFor() });
  const { thread } = startThread();
  for (const answer of ['DIRECT', proxy.answer]) {
    const to = { port: server.port, insideTls: true };
    // No authorities are passed here, which leaves the self-signed certificate without anyone to
    // vouch for it.
    const ending = await publish(thread, to, { ways: waysFrom(answer) }).ended;
    expect(ending).toEqual({
      how: 'notReached',
      why: expect.stringContaining('could not connect: self-signed certificate'),
    });
  }
  // The direct round does not ask the proxy. The other asks once, as the attempt ends at its first
  // connection.
  expect(proxy.asked).toHaveLength(1);
});

// The short limits for draining and for the answer let the stop end soon, although the server
// neither reads nor replies.
test('a server that stops reading costs frames, not memory, and the stop still comes', async () => {
  const server = await startServer();
  const { thread } = startThread();
  const { publisher, give, accepted, ended } = publish(thread, server, {
    stopDrainMilliseconds: 100,
    stopAnswerMilliseconds: 100,
  });
  await accepted;
  server.behave('stopReading');
  // 400 frames of 64 KiB make 25 MiB, far more than a connection takes in while nobody reads.
  give(400, 64 * 1024);
  publisher.stop();
  expect(await ended).toEqual({ how: 'stopped', wowzaAnsweredTheStop: false });
  const { framesSent, framesNotSent } = publisher.counts();
  expect(framesNotSent).toBeGreaterThan(94);
  // Each frame is counted exactly once, as sent or as not sent, even when the stop cuts the
  // waiting short.
  expect(framesSent + framesNotSent).toBe(400);
});

test.each([{ insideTls: false }, { insideTls: true }])(
  'frames that waited are sent once the server reads again, inside TLS: $insideTls',
  async ({ insideTls }) => {
    const certificate = certificateFor();
    const server = await startServer(insideTls ? { certificate } : {});
    const { thread } = startThread();
    const to = { port: server.port, insideTls };
    const { give, accepted } = publish(thread, to, { authorities: [certificate.certificate] });
    await accepted;
    server.behave('stopReading');
    give(400, 64 * 1024);
    // Waits until the thread has been given all the frames: only then does the last one wait in it.
    await publish(thread, await startServer()).accepted;
    // Shows that frames really are held back, without which the rest would prove nothing about
    // waiting.
    expect(server.published[0]?.frames.length).toBeLessThan(300);
    server.behave('serve');
    await until('the newest frame to come', () => {
      const newest = server.published[0]?.frames.at(-1);
      return newest?.body[0] === 399 % 256;
    });
  },
);

test('a proxy that never answers is waited for once, whatever the credential takes', async () => {
  const certificate = certificateFor();
  const server = await startServer({ credential: CREDENTIAL, certificate });
  let asked = 0;
  // Takes connections and reads what they say, but never replies, so only a time limit can move
  // the attempt on to `DIRECT`.
  const silent = await portOf(
    createServer((connection) => {
      asked += 1;
      connection.resume();
    }),
  );
  const { thread } = startThread();
  const options = {
    // What the proxy leaves of this must do for three connections, on a busy computer too.
    answerDueMilliseconds: 6000,
    authorities: [certificate.certificate],
    ways: waysFrom(`PROXY 127.0.0.1:${silent}; DIRECT`),
  };
  // Both rounds use one thread, because what it has learnt about the proxy must outlast a single
  // attempt.
  for (const streamsBefore of [0, 1]) {
    const to = { port: server.port, insideTls: true };
    const { publisher, ended, accepted } = publish(thread, to, options);
    // Waiting for either outcome makes a failed attempt show at the next line, rather than as a
    // test that hangs.
    await Promise.race([accepted, ended]);
    expect(server.published).toHaveLength(streamsBefore + 1);
    publisher.stop();
    expect(await ended).toEqual({ how: 'stopped', wowzaAnsweredTheStop: true });
  }
  // Two attempts of three connections each reach the server, yet the proxy was tried for the very
  // first alone.
  expect(server.connections()).toBe(2 * 3);
  expect(asked).toBe(1);
});

test('a stop while a proxy keeps its answer back lets go of the proxy at once', async () => {
  const connections: Socket[] = [];
  const proxy = createServer((connection) => void connections.push(connection.resume()));
  await new Promise<void>((resolve) => proxy.listen(0, '127.0.0.1', resolve));
  onTestFinished(() => void proxy.close());
  const { thread } = startThread();
  // Nothing needs to listen at port 1: the stop comes while the proxy is still being waited for,
  // so `DIRECT` is never tried.
  const { publisher, ended, lines } = publish(
    thread,
    { port: 1, insideTls: true },
    { ways: waysFrom(`PROXY 127.0.0.1:${(proxy.address() as AddressInfo).port}; DIRECT`) },
  );
  await until('the proxy to be asked', () => connections.length === 1);
  publisher.stop();
  expect(await ended).toEqual({ how: 'stopped', wowzaAnsweredTheStop: false });
  // The ending is told without waiting for the socket, so its closing is awaited separately.
  await until('the proxy to be let go', () => connections[0]?.destroyed === true);
  expect(lines).toHaveLength(1);
});

test('a link comes back by itself after the server was gone', async () => {
  const server = await startServer();
  const { thread } = startThread();
  // The link's time moves only when the test ticks, so it stays in `retrying` until the server is
  // serving again.
  const ticks = createHandTicks();
  const told: string[] = [];
  const to = { host: 'localhost', port: server.port, insideTls: false };
  const link = createWowzaLink({
    makePublisher: (listener) =>
      thread.makePublisher({ ...to, application: 'live', streamName: 'x' }, null, listener, {}),
    ticks,
    listener: { changed: (state) => void told.push(state), log() {} },
  });
  link.open();
  await until('the link to be up', () => link.state() === 'connected');
  server.behave('drop');
  await until('the link to wait', () => link.state() === 'retrying');
  server.behave('serve');
  ticks.tick();
  await until('the link to be up again', () => link.state() === 'connected');
  // Replaces a link that still works. The old stream is stopped properly, which is why the second
  // publish ends as `stopped` and only the dropped one as `cut`.
  link.connectAgain('nothing arrives');
  await until('the link to be replaced', () => link.state() === 'connected');
  expect(await link.close()).toEqual({ how: 'stopped', wowzaAnsweredTheStop: true });
  expect(server.published.map(({ ended }) => ended)).toEqual(['cut', 'stopped', 'stopped']);
  expect(told.join(' ')).toBe(
    'connecting connected connecting retrying connecting connected connecting connected closed',
  );
});

// Three attempts are caught at different stages: one live, one already asked to stop and one just
// begun. Each must still end, and in its own way.
test('attempts survive the death of the thread: they end, and the next starts another', async () => {
  const server = await startServer();
  const { thread, lines } = startThread();
  const live = publish(thread, server);
  const stopped = publish(thread, server);
  await Promise.all([live.accepted, stopped.accepted]);
  live.give(5);
  // Not awaited, so that the thread ends before this attempt is accepted.
  const waiting = publish(thread, server);
  stopped.publisher.stop();
  await thread.end();
  const why = 'the sending thread is gone: it was told to end';
  expect(await live.ended).toEqual({ how: 'lost', why });
  expect(await waiting.ended).toEqual({ how: 'notReached', why });
  // Whether the server's answer to the stop still got through is left open, as that depends on
  // timing.
  expect(await stopped.ended).toMatchObject({ how: 'stopped' });
  const { framesSent, framesNotSent } = live.publisher.counts();
  // The five frames stay accounted for after the thread that held them has gone.
  expect(framesSent + framesNotSent).toBe(5);

  // The same `PublisherThread` is used again: it starts a new thread when next asked for a
  // publisher, hence the two lines in the log.
  const next = publish(thread, server);
  await next.accepted;
  next.publisher.stop();
  expect(await next.ended).toEqual({ how: 'stopped', wowzaAnsweredTheStop: true });
  expect(lines.filter((line) => line.includes('is started'))).toHaveLength(2);
});

test('the thread starts from the built application as well', async () => {
  const folder = temporaryFolder();
  const starter = join(import.meta.dirname, '../../programs/capture/sending/publisherThread.ts');
  // Bundles the starter as the application's build would, so that the thread's own file has to be
  // found from inside the bundle.
  await build({
    logLevel: 'error',
    build: { outDir: folder, rolldownOptions: { input: { starter } } },
  });
  const built = await import(pathToFileURL(join(folder, 'starter.js')).href);
  const server = await startServer();
  // This starter is called with the log alone, so it uses its own address for the thread and not
  // `BUILT_THREAD`.
  const { thread } = startThread(built.startPublisherThread);
  const { publisher, accepted, ended } = publish(thread, server);
  await accepted;
  publisher.stop();
  expect(await ended).toEqual({ how: 'stopped', wowzaAnsweredTheStop: true });
});
