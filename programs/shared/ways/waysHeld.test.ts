/*
 * Sends HTTPS requests to servers on this computer through agents changed by `throughTheWays`. The
 * ways come from the module's one table, filled by `holdTheWays`, or from a function given to the
 * agent. `ask` resolves with text for success and failure alike, so a test can expect either in
 * the same manner.
 */
import { Agent, createServer, get } from 'node:https';
import { createServer as createTcpServer } from 'node:net';
import { expect, onTestFinished, test, vi } from 'vitest';
import { certificateFor } from '../../../testing/servers/certificate.ts';
import { startConnectProxy } from '../../../testing/servers/connectProxy.ts';
import { createHandTimers } from '../../../testing/handTimers.ts';
import { portOf } from '../../../testing/servers/listening.ts';
import { until } from '../../../testing/until.ts';
import { wayInWords, waysFrom } from './proxyAnswer.ts';
import { ONE_WAY_OPENS_WITHIN_MILLISECONDS } from './proxyWays.ts';
import { holdTheWays, throughTheWays, waysInWords, waysTo } from './waysHeld.ts';

async function startServer(names?: string) {
  const { certificate, key } = certificateFor(names);
  const server = createServer({ cert: certificate, key }, (_request, answer) => answer.end('here'));
  return { certificate, port: await portOf(server) };
}

/** The answer's text, or the failure's message. */
function ask(agent: Agent, port: number): Promise<string> {
  return new Promise((resolve) => {
    get({ host: 'localhost', port, agent, path: '/' }, (answer) => {
      answer.setEncoding('utf8').on('data', resolve);
    }).on('error', (error) => resolve(error.message));
  });
}

test('an agent goes by the ways held, and by those held next', async () => {
  const { certificate, port } = await startServer();
  const proxy = await startConnectProxy();
  const taken: string[] = [];
  // An agent made without `keepAlive` opens a new connection for each request, so each `ask` looks
  // up the ways again. That is why the table filled later takes effect on this same agent.
  const agent = throughTheWays(new Agent({ ca: certificate }), undefined, {
    wayTaken: (way) => void taken.push(wayInWords(way)),
  });
  expect(await ask(agent, port)).toBe('here');
  expect(proxy.asked).toEqual([]);
  holdTheWays({ [`localhost:${port}`]: proxy.answer, other: 3 });
  onTestFinished(() => holdTheWays(null));
  expect(await ask(agent, port)).toBe('here');
  expect(proxy.asked).toEqual([`localhost:${port}`]);
  expect(taken).toEqual(['straight', `through the proxy 127.0.0.1:${proxy.port}`]);
  // The answer held names the proxy alone, so once it has stopped the request fails rather than
  // going straight.
  proxy.stop();
  expect(await ask(agent, port)).toContain('the proxy could not be reached');
});

test('a proxy that never answers is waited for once, and again when the way past it fails', async () => {
  const { certificate, port } = await startServer();
  let proxyAsked = 0;
  const silent = await portOf(createTcpServer(() => (proxyAsked += 1)));
  const ways = () => waysFrom(`PROXY 127.0.0.1:${silent}; DIRECT`);
  const timers = createHandTimers();
  const agentOf = (ca: string) => throughTheWays(new Agent({ ca }), ways, { timers });
  const first = ask(agentOf(certificate), port);
  // The limit is passed only after the connection has arrived at the proxy, so that the wait for
  // it has begun.
  await until('the proxy to be asked', () => proxyAsked === 1);
  timers.pass(ONE_WAY_OPENS_WITHIN_MILLISECONDS);
  expect(await first).toBe('here');
  // This is a new agent, yet the proxy is not asked: the way that worked last is remembered
  // outside the agent, so DIRECT is tried first and the count stays at 1.
  expect(await ask(agentOf(certificate), port)).toBe('here');
  expect(proxyAsked).toBe(1);
  // The server stands for a firewall that takes the connection for itself.
  const another = certificateFor().certificate;
  // The way opens but TLS fails on it, as this agent trusts a different certificate. The
  // remembered way is then dropped, so the next request begins with the proxy and the count
  // reaches 2.
  expect(await ask(agentOf(another), port)).toContain('self-signed certificate');
  const last = ask(agentOf(certificate), port);
  await until('the proxy to be asked again', () => proxyAsked === 2);
  timers.pass(ONE_WAY_OPENS_WITHIN_MILLISECONDS);
  expect(await last).toBe('here');
});

test('a certificate is always verified, whatever the environment says', async () => {
  // With this variable at 0, Node skips verification wherever a connection does not ask for it
  // itself.
  vi.stubEnv('NODE_TLS_REJECT_UNAUTHORIZED', '0');
  onTestFinished(() => void vi.unstubAllEnvs());
  const proxy = await startConnectProxy();
  const ofAnotherName = await startServer('DNS:elsewhere.example');
  const unknown = await startServer();
  // The two answers take different branches of `throughTheWays`: DIRECT uses the agent's own
  // connecting, the proxy `connectOver`. Each sets `rejectUnauthorized` separately, so each has to
  // be tried.
  for (const answer of ['DIRECT', proxy.answer]) {
    holdTheWays({
      [`localhost:${ofAnotherName.port}`]: answer,
      [`localhost:${unknown.port}`]: answer,
    });
    // Only the first server's certificate is trusted, so that server fails on its name and the
    // other on its authority.
    const agent = throughTheWays(new Agent({ ca: ofAnotherName.certificate }));
    expect(await ask(agent, ofAnotherName.port)).toContain('does not match certificate');
    expect(await ask(agent, unknown.port)).toContain('self-signed certificate');
  }
  // Both requests of the proxy's round went through it, and neither of the DIRECT round.
  expect(proxy.asked).toHaveLength(2);
});

test('the table is read defensively, its hosts in any case', () => {
  onTestFinished(() => holdTheWays(null));
  const table = { 'live.example:443': 'PROXY p:1; SOCKS s:2', 'other:443': '', broken: 3 };
  holdTheWays(table);
  expect(waysInWords(table)).toBe('live.example:443 PROXY p:1; SOCKS s:2, other:443 ');
  // `keyOf` lowers the case of the host asked for, so it finds the table's lower-case key.
  expect(waysTo('Live.Example', 443).leftOut).toEqual(['SOCKS s:2']);
  // Each call replaces the whole table. Something that is no record leaves it empty, and the host
  // named before falls back to DIRECT.
  holdTheWays('nothing of use');
  expect(waysTo('live.example', 443)).toEqual({ ways: [{ kind: 'direct' }], leftOut: [] });
  expect(waysInWords(null)).toBe('none');
});
