/*
 * Takes one capture process through what can come before a meeting: two network checks, a prepared
 * connection, a test broadcast and at last going live. The streaming server notes each stream
 * published to it, and the final expectation reads that list as the order of the whole run.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { certificateFor } from '../../testing/servers/certificate.ts';
import { startConnectProxy } from '../../testing/servers/connectProxy.ts';
import { temporaryFolder } from '../../testing/temporaryFolder.ts';
import { CREDENTIAL, startCapture, startServers } from './captureUnderTest.ts';

test('before a meeting the network is tested, and a test broadcast goes to a stream of its own', async () => {
  const runFolder = temporaryFolder();
  const certificate = certificateFor();
  const { meeting, vorbels, streaming } = await startServers({ certificate });
  // The upload address given below is that of vorbels, so vorbels itself has to answer as a tus
  // server does.
  vorbels.script('OPTIONS /files/', {
    answer: { status: 204, headers: { 'tus-resumable': '1.0.0' } },
  });
  // The computer believes the servers' authority, and reaches vorbels through a proxy.
  const believed = join(runFolder, 'authorities.pem');
  writeFileSync(believed, certificate.certificate);
  const capture = await startCapture(runFolder, { SSL_CERT_FILE: believed });
  const proxy = await startConnectProxy();
  // Only the port of vorbels gets a proxy. The vorbels and upload checks share that port and
  // report a proxy, while the two for streaming go direct.
  capture.post({ kind: 'ways', ways: { [`127.0.0.1:${vorbels.port}`]: proxy.answer } });

  const checkTheNetwork = (publishPassword: string) =>
    capture.ask({
      call: 'checkTheNetwork',
      what: { ...meeting, uploadAddress: vorbels.address, publishPassword },
    });
  const passed = { outcome: 'passed', milliseconds: expect.any(Number) };
  const reached = [
    { ...passed, what: 'vorbels', way: 'proxy' },
    { ...passed, what: 'upload', way: 'proxy' },
    { ...passed, what: 'ingest', way: 'direct' },
  ];
  expect(await checkTheNetwork(CREDENTIAL.password)).toEqual({
    ok: true,
    results: [...reached, { ...passed, what: 'publish', way: 'direct' }],
  });
  // A wrong password changes the last result alone, and a refusal is still an answer that is ok.
  expect(await checkTheNetwork('another')).toEqual({
    ok: true,
    results: [...reached, { ...passed, what: 'publish', way: 'direct', outcome: 'refused' }],
  });

  await capture.does({ call: 'prepare', broadcast: meeting });
  await capture.shows({ link: 'connected' });
  await capture.does({ call: 'sendATest', seconds: 10 });
  await capture.shows({
    test: { stage: 'sending', sendingForSeconds: expect.any(Number), ended: null },
  });
  // Ends the test early, before its ten seconds have to be over.
  await capture.does({ call: 'endTheTest' });
  await capture.shows({
    test: { stage: 'over', sendingForSeconds: expect.any(Number), ended: 'endedByTheScreens' },
    link: 'connected',
  });
  await capture.does({ call: 'goLive' });
  await capture.records(1);
  await capture.stops();
  // The refused check leaves no entry. The stream 'practice' stands there twice, as the test
  // broadcast comes between two connections to it.
  const streams = streaming.published.map(({ streamName }) => streamName);
  expect(streams).toEqual(['practice-networktest', 'practice', 'practice-test', 'practice']);
});
