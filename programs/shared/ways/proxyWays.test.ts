/*
 * Opens real connections on this computer with `openByTheWays`, where small TCP servers stand for
 * the host and for proxies that refuse, answer oddly or stay silent. Failures go through
 * `failureOf`, which hands back the `WayNotOpened` so that a test can read its message and flags.
 * Where the time limit matters, hand timers pass it instead of a real wait.
 */
import { createServer, type Socket } from 'node:net';
import { expect, test } from 'vitest';
import { startConnectProxy } from '../../../testing/servers/connectProxy.ts';
import { createHandTimers } from '../../../testing/handTimers.ts';
import { portOf } from '../../../testing/servers/listening.ts';
import { waysFrom } from './proxyAnswer.ts';
import {
  ONE_WAY_OPENS_WITHIN_MILLISECONDS,
  openByTheWays,
  WayNotOpened,
  type OpeningParts,
} from './proxyWays.ts';

/** Says "hello" to whoever connects. */
async function startHost(): Promise<number> {
  return portOf(createServer((connection) => connection.end('hello')));
}

/** Answers whatever it is asked with exactly these bytes, and keeps the connection open. */
async function startOddProxy(answer: string): Promise<number> {
  // Only the first bytes that arrive are answered, so whatever the client sends later gets no
  // reply.
  return portOf(
    createServer((connection) => connection.once('data', () => connection.write(answer))),
  );
}

async function failureOf(answer: string, port: number, parts?: OpeningParts) {
  const opening = openByTheWays(waysFrom(answer), '127.0.0.1', port, parts);
  // Success is turned into a value too, so an opening that should have failed is caught by the
  // instance check below.
  const error: unknown = await opening.then(
    () => 'it opened',
    (failure) => failure,
  );
  expect(error).toBeInstanceOf(WayNotOpened);
  return error as WayNotOpened;
}

/**
 * Reads until the other side ends, as `startHost` does after its greeting. On a connection from
 * `startOddProxy`, which stays open, it would go on waiting.
 */
async function textFrom(connection: Socket): Promise<string> {
  let text = '';
  for await (const bytes of connection) text += String(bytes);
  return text;
}

test('a tunnel carries the host, and nothing of the host is lost with the proxy’s answer', async () => {
  const host = await startHost();
  const proxy = await startConnectProxy();
  const opened = await openByTheWays(waysFrom(proxy.answer), '127.0.0.1', host);
  expect(await textFrom(opened.connection)).toBe('hello');
  expect(proxy.asked).toEqual([`127.0.0.1:${host}`]);

  // The end of the proxy's headers and the host's first bytes come in one write, so what follows
  // the blank line must still reach the caller. This proxy connects to nothing, so `::1` and 443
  // are only names in the request.
  const inOnePiece = await startOddProxy('HTTP/1.0 200\r\nVia: x\r\n\r\nhello at once');
  const early = await openByTheWays(waysFrom(`PROXY 127.0.0.1:${inOnePiece}`), '::1', 443);
  expect(String(await new Promise((resolve) => early.connection.once('data', resolve)))).toBe(
    'hello at once',
  );
  early.connection.destroy();
});

test('a way that fails is followed by the next', async () => {
  const host = await startHost();
  const refusing = await startOddProxy('HTTP/1.1 403 Forbidden\r\n\r\n');
  // The SOCKS piece is left out, the proxy answers 403, and only then is the host reached
  // straight.
  const ways = waysFrom(`SOCKS s:1; PROXY 127.0.0.1:${refusing}; DIRECT`);
  const { connection, way } = await openByTheWays(ways, '127.0.0.1', host);
  expect(way).toEqual({ kind: 'direct' });
  expect(await textFrom(connection)).toBe('hello');
});

// The 200 characters after 502 are cut to 80 in the reason. An answer without an end fails at
// 16,385 bytes, whereas one of 16,384 is still waited on until the time limit.
test.each([
  {
    answer: 'HTTP/1.1 407 Who?\r\n\r\n',
    why: 'the proxy asks for a sign-in (407), which this app cannot give',
  },
  {
    answer: `HTTP/1.1 502 ${'x'.repeat(200)}\r\n\r\n`,
    why: `the proxy refused the tunnel: 502 ${'x'.repeat(80)}`,
  },
  { answer: 'HTTP/2 200\r\n\r\n', why: "the proxy's answer to CONNECT was not HTTP" },
  { answer: 'x'.repeat(16_385), why: "the proxy's answer to CONNECT had no end" },
  { answer: 'x'.repeat(16_384), why: 'the proxy did not open the tunnel within 10000 ms' },
])('the failure says why a proxy did not open the tunnel: $why', async ({ answer, why }) => {
  const proxy = await startOddProxy(answer);
  const timers = createHandTimers();
  const failure = await failureOf(`PROXY 127.0.0.1:${proxy}`, 443, {
    timers,
    connectionMade(connection) {
      const passTheLimit = () => {
        if (connection.bytesRead === 16_384) timers.pass(ONE_WAY_OPENS_WITHIN_MILLISECONDS);
      };
      // The time is passed only when all 16,384 bytes have been read, which is the case of the
      // last row. `setImmediate` puts the check after the listeners that handle those same bytes.
      connection.on('readable', () => setImmediate(passTheLimit));
    },
  });
  expect(failure.message).toBe(`through the proxy 127.0.0.1:${proxy}: ${why}`);
  expect(failure.aProxyWasTried).toBe(true);
  expect(failure.aProxyAskedForASignIn).toBe(answer.includes('407'));
});

test('the reasons of every way are given, those of kinds that cannot be used first', async () => {
  // Port 1 is both the host's and the proxy's, and the test counts on nothing listening there.
  // SOCKS5 stands second in the answer, yet its reason comes first, because the reasons start from
  // `leftOut`.
  const failure = await failureOf('DIRECT; SOCKS5 s:1080; PROXY 127.0.0.1:1', 1);
  expect(failure.message).toBe(
    'the system\'s proxy "SOCKS5 s:1080" is of a kind this app cannot use; ' +
      'straight: connect ECONNREFUSED 127.0.0.1:1; ' +
      'through the proxy 127.0.0.1:1: the proxy could not be reached: connect ECONNREFUSED 127.0.0.1:1',
  );
});

test('an opening that is given up lets go of its connection and tries no other way', async () => {
  const silent = await startOddProxy('');
  let givenUp = false;
  // The host's port is the proxy's own, where something does listen: if DIRECT were tried after
  // the proxy, it could connect.
  const failure = await failureOf(`PROXY 127.0.0.1:${silent}; DIRECT`, silent, {
    cancelled: () => givenUp,
    connectionMade(connection) {
      connection.once('connect', () => {
        givenUp = true;
        connection.destroy();
      });
    },
  });
  expect(failure.message).toBe('given up before it opened');
  // Giving up is no verdict on the proxy, so both flags are false even though a connection to it
  // was made.
  expect(failure.aProxyWasTried).toBe(false);
});
