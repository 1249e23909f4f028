/** The network check as the desktop asks for it: its publish goes by the real sending thread. */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { startStreamingServer } from '../../practice/streaming/streamingServer.ts';
import { startScriptedServer } from '../../practice/http/scriptedServer.ts';
import { startVorbels } from '../../practice/vorbels/vorbels.ts';
import { certificateFor } from '../../testing/servers/certificate.ts';
import { startConnectProxy } from '../../testing/servers/connectProxy.ts';
import { temporaryFolder } from '../../testing/temporaryFolder.ts';
import { CREDENTIAL, startCapture } from './captureUnderTest.ts';

test('reaches every service by its way, and says the password nowhere', async () => {
  // One certificate serves all three servers, so a single file of authorities is enough for the
  // process to believe them.
  const certificate = certificateFor();
  const vorbels = await startVorbels({ certificate });
  const streaming = await startStreamingServer({ certificate, credential: CREDENTIAL });
  const uploads = await startScriptedServer({
    certificate,
    routes: { 'OPTIONS /files/': () => ({ status: 204, headers: { 'tus-resumable': '1.0.0' } }) },
  });
  // Registered before anything is asked, so the servers are closed even when an expectation fails.
  onTestFinished(async () => {
    await Promise.all([vorbels, streaming, uploads].map((server) => server.close()));
  });
  const proxy = await startConnectProxy();

  const runFolder = temporaryFolder();
  // Node.js reads the authorities of a Linux computer from this file.
  const authorities = join(runFolder, 'authorities.pem');
  writeFileSync(authorities, certificate.certificate);
  const capture = await startCapture(runFolder, { SSL_CERT_FILE: authorities });
  // Only the streaming port gets a proxy, so ingest and publish report one while vorbels and
  // upload go direct.
  capture.post({ kind: 'ways', ways: { [`127.0.0.1:${streaming.port}`]: proxy.answer } });

  const what = {
    vorbelsAddress: vorbels.address,
    uploadAddress: uploads.address,
    council: 'abc',
    publishAddress: `rtmps://127.0.0.1:${streaming.port}/live/abc-live`,
    publishUser: CREDENTIAL.user,
    publishPassword: CREDENTIAL.password,
  };
  // Runs one check with some fields replaced, and makes each result a short text such as "publish
  // passed proxy".
  const outcomes = async (change: Partial<typeof what> = {}) => {
    const answer = await capture.ask({ call: 'checkTheNetwork', what: { ...what, ...change } });
    // Thrown so that a call that failed shows its own message, and not just an empty list.
    if (!answer.ok) throw new Error(answer.message);
    const results = 'results' in answer ? (answer.results ?? []) : [];
    return results.map(({ what, outcome, way }) => `${what} ${outcome} ${way}`);
  };
  const before = ['vorbels passed direct', 'upload passed direct', 'ingest passed proxy'];
  expect(await outcomes()).toEqual([...before, 'publish passed proxy']);
  // The stream is named after the council and not after the 'abc-live' of the address. It was
  // accepted, yet no frame of sound was sent on it.
  expect(streaming.published).toMatchObject([{ streamName: 'abc-networktest', frames: [] }]);
  // The wrong password contains the right one, so the search below would find a leak of either.
  const wrong = `${CREDENTIAL.password}!`;
  expect(await outcomes({ publishPassword: wrong })).toEqual([...before, 'publish refused proxy']);

  const said = JSON.stringify(capture.messages);
  // An address would carry the password percent-encoded, so that form is looked for as well.
  for (const secret of [CREDENTIAL.password, encodeURIComponent(CREDENTIAL.password)]) {
    expect(said).not.toContain(secret);
  }
  expect(await capture.close()).toBe(0);
});
