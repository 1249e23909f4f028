import { lookup } from 'node:dns';
import { createServer } from 'node:http';
import { createServer as createTcpServer } from 'node:net';
import { expect, onTestFinished, test } from 'vitest';
import type { StreamingServerOptions } from '../../../practice/streaming/streaming.ts';
import { startStreamingServer } from '../../../practice/streaming/streamingServer.ts';
import { startScriptedServer } from '../../../practice/http/scriptedServer.ts';
import { startVorbels } from '../../../practice/vorbels/vorbels.ts';
import type { NetworkCheckRequest } from '../../../protocol/captureProtocol.ts';
import { waysFrom } from '../../shared/ways/proxyAnswer.ts';
import { certificateFor } from '../../../testing/servers/certificate.ts';
import { startConnectProxy } from '../../../testing/servers/connectProxy.ts';
import { createHandTimers } from '../../../testing/handTimers.ts';
import { portOf } from '../../../testing/servers/listening.ts';
import { until } from '../../../testing/until.ts';
import { createPublisher } from '../rtmp/publisher.ts';
import { STEP_LIMIT_MILLISECONDS } from './step.ts';
import { type NetworkCheckParts, checkTheNetwork } from './networkCheck.ts';

const CREDENTIAL = { user: 'council', password: 'pä@ss/+1' };

type Bench = {
  wowza?: StreamingServerOptions;
  /** Wowza's certificate is vouched for by nobody but itself. */
  wowzaIsAStranger?: boolean;
  proxyAnswer?: string;
  asked?: Partial<NetworkCheckRequest>;
};

/** Every service of a broadcast on this computer, and one run of the test against them. */
async function start({ wowza, wowzaIsAStranger, proxyAnswer, asked }: Bench = {}) {
  const certificate = certificateFor();
  const vorbels = await startVorbels({ certificate });
  const uploads = await startScriptedServer({
    certificate,
    routes: { 'OPTIONS /files/': () => ({ status: 204, headers: { 'tus-resumable': '1.0.0' } }) },
  });
  const streaming = await startStreamingServer({
    certificate: wowzaIsAStranger ? certificateFor() : certificate,
    credential: CREDENTIAL,
    ...wowza,
  });
  onTestFinished(async () => {
    await Promise.all([vorbels, uploads, streaming].map((server) => server.close()));
  });
  const log: string[] = [];
  const run = async (parts: Partial<NetworkCheckParts> = {}) => {
    const results = await checkTheNetwork(
      {
        vorbelsAddress: `${vorbels.address}/`,
        uploadAddress: uploads.address,
        council: 'abc',
        publishAddress: `rtmps://127.0.0.1:${streaming.port}/live/abc-live`,
        publishUser: CREDENTIAL.user,
        publishPassword: CREDENTIAL.password,
        ...asked,
      },
      {
        makePublisher: createPublisher,
        log: (line) => void log.push(line),
        lookUp: lookup,
        ways: () => waysFrom(proxyAnswer ?? 'DIRECT'),
        authorities: [certificate.certificate],
        ...parts,
      },
    );
    return results.map(({ what, outcome, way, because }) =>
      [what, outcome, way, because].filter(Boolean).join(' '),
    );
  };
  return { vorbels, uploads, streaming, log, run };
}

test('finds every service in its place, and publishes to a stream of its own', async () => {
  const { vorbels, uploads, streaming, log, run } = await start();
  expect(await run()).toEqual([
    'vorbels passed direct',
    'upload passed direct',
    'ingest passed direct',
    'publish passed direct',
  ]);
  expect(vorbels.asked[0]).toMatchObject({ path: '/info/ctrl/abc', token: null });
  expect(uploads.asked[0]?.headers).toMatchObject({ 'tus-resumable': '1.0.0' });
  expect(streaming.published).toMatchObject([
    { streamName: 'abc-networktest', user: 'council', frames: [], ended: 'stopped' },
  ]);
  expect(log[3]).toMatch(/^network test: publish passed in \d+ ms, straight$/);
});

test("goes by the council's proxy where there is one", async () => {
  const proxy = await startConnectProxy();
  const { run, log } = await start({ proxyAnswer: `SOCKS5 nowhere:1; ${proxy.answer}` });
  expect(await run()).toEqual([
    'vorbels passed proxy',
    'upload passed proxy',
    'ingest passed proxy',
    'publish passed proxy',
  ]);
  expect(log[2]).toContain(`through the proxy 127.0.0.1:${proxy.port}`);
});

test('goes straight, as a broadcast would, past a proxy that takes connections and never answers', async () => {
  let proxyAsked = 0;
  const silent = await portOf(
    createTcpServer((connection) => {
      proxyAsked += 1;
      connection.resume();
    }),
  );
  const { run, streaming } = await start({ proxyAnswer: `PROXY 127.0.0.1:${silent}; DIRECT` });
  const timers = createHandTimers();
  const results = run({ timers });
  for (const server of [1, 2, 3]) {
    await until(`the proxy to be asked for server ${server}`, () => proxyAsked === server);
    timers.pass(STEP_LIMIT_MILLISECONDS / 2);
  }
  await until('the stop of the publish', () => streaming.published[0]?.ended === 'stopped');
  await until('the wait for its close', () => timers.due().length === 1);
  timers.pass(STEP_LIMIT_MILLISECONDS);
  expect(await results).toEqual([
    'vorbels passed direct',
    'upload passed direct',
    'ingest passed direct',
    'publish passed direct',
  ]);
});

test.each<[string, Bench, string[]]>([
  [
    'the meeting has nowhere to go',
    { asked: { publishAddress: null } },
    ['ingest notTried', 'publish notTried'],
  ],
  [
    'the password is wrong',
    { asked: { publishPassword: 'no' } },
    ['ingest passed direct', 'publish refused direct'],
  ],
  [
    'there is no credential',
    { asked: { publishUser: null } },
    ['ingest passed direct', 'publish refused direct'],
  ],
  [
    'Wowza takes no publish',
    { wowza: { conduct: 'refuse' } },
    ['ingest passed direct', 'publish failed direct'],
  ],
  [
    "nobody vouches for Wowza's certificate",
    { wowzaIsAStranger: true },
    ['ingest failed direct authorityNotTrusted', 'publish notTried'],
  ],
])('tells of the steps to Wowza when %s', async (_, bench, expected) => {
  const { run, log } = await start(bench);
  expect((await run()).slice(2)).toEqual(expected);
  expect(log.join()).not.toContain('council');
});

test('a wrong answer to either question fails its step', async () => {
  const { vorbels, uploads, run } = await start({ asked: { publishAddress: null } });
  const outcomes = async () => (await run()).slice(0, 2).join(', ');
  vorbels.script('GET /info/ctrl/:council', { answer: { status: 302 } });
  uploads.script('OPTIONS /files/', { answer: { status: 204 } });
  expect(await outcomes()).toBe('vorbels failed direct, upload failed direct');
  vorbels.script('GET /info/ctrl/:council', { answer: { body: 'x'.repeat(70_000) } });
  uploads.script('OPTIONS /files/', { answer: { headers: { 'tus-resumable': '1.0.0' } } });
  expect(await outcomes()).toBe('vorbels failed direct, upload failed direct');
  vorbels.script('GET /info/ctrl/:council', { delivery: { cutAfterBodyBytes: 3 } });
  uploads.script('OPTIONS /files/', null);
  expect(await outcomes()).toBe('vorbels failed direct, upload passed direct');
});

test('asks nothing outside TLS, and nothing of an address or a council that is none', async () => {
  const plain = await startScriptedServer();
  onTestFinished(() => plain.close());
  const { run } = await start({
    asked: { vorbelsAddress: plain.address, uploadAddress: 'nowhere', council: 'ABC' },
  });
  const nothing = ['vorbels failed', 'upload failed', 'ingest notTried', 'publish notTried'];
  expect(await run()).toEqual(nothing);
  expect(plain.asked).toEqual([]);
});

test.each([
  [407, 'proxySignIn'],
  [403, 'proxyRefused'],
])('says that the proxy answered %i', async (status, because) => {
  const proxy = createServer();
  proxy.on('connect', (_request, client) => client.end(`HTTP/1.1 ${status} No\r\n\r\n`));
  const port = await portOf(proxy);
  const { run } = await start({ proxyAnswer: `PROXY 127.0.0.1:${port}` });
  expect(await run()).toEqual([
    ...['vorbels', 'upload', 'ingest'].map((what) => `${what} failed ${because}`),
    'publish notTried',
  ]);
});

test('a step that never ends is over at its limit, never before, and the next one begins', async () => {
  const { vorbels, run, log } = await start({ asked: { publishAddress: null } });
  vorbels.script('GET /info/ctrl/:council', { delivery: 'silent' });
  const timers = createHandTimers();
  const results = run({ timers });
  await until('the question', () => vorbels.asked.length > 0);
  timers.pass(STEP_LIMIT_MILLISECONDS - 1);
  await new Promise((resolve) => setImmediate(resolve));
  expect(log).toEqual([]);
  timers.pass(1);
  expect((await results).slice(0, 2)).toEqual(['vorbels failed direct', 'upload passed direct']);
});
