import { createServer } from 'node:http';
import { Readable } from 'node:stream';
import { expect, onTestFinished, test } from 'vitest';
import { startVorbels } from '../../../practice/vorbels/vorbels.ts';
import { signedInNotSaid } from './finishingAnswers.ts';
import { createHandTimers } from '../../../testing/handTimers.ts';
import { portOf } from '../../../testing/servers/listening.ts';
import { until } from '../../../testing/until.ts';
import { createFinishingVorbels } from './finishingVorbels.ts';

async function practiceVorbels() {
  const vorbels = await startVorbels();
  onTestFinished(() => vorbels.close());
  vorbels.signedIn.set('the token', { id: 3, council: 'northby' });
  return vorbels;
}

test('asks vorbels its questions, and sends the token only where it is needed', async () => {
  const vorbels = await practiceVorbels();
  const client = createFinishingVorbels(vorbels.address);
  const council = vorbels.council('northby');
  Object.assign(council, { action: 'streaming', eventId: 7, startedAtMs: 5 });
  council.recordings.set(7, { path: 'northby_7.mp4', recordedAtMs: 6 });

  expect(await client.controlRow('northby')).toMatchObject({ meetingId: 7, startedAtMs: 5 });
  expect(await client.recordingOf('northby', 7, 9, 'the token')).toMatchObject({ beganAtMs: 6 });
  expect(await client.whoIsSignedIn('the token')).toMatchObject({ person: 3, council: 'northby' });
  expect(await client.stop('the token', 'northby', 7)).toBe('stopped');
  expect(await client.whoIsSignedIn('another')).toMatchObject({ kind: 'ended' });

  expect(council.action).toBe('offline');
  const [row, , , stop] = vorbels.asked;
  expect(row?.token).toBeNull();
  expect(stop).toMatchObject({ token: 'the token', body: { account: 'northby', eventid: 7 } });
  expect(new Set(vorbels.asked.map(({ connection }) => connection)).size).toBe(5);
});

function* floodOfText(): Generator<string> {
  for (;;) yield ' '.repeat(64 * 1024);
}

test('leaves a vorbels that hangs at its limits, and takes every fault for no answer', async () => {
  const vorbels = await practiceVorbels();
  const timers = createHandTimers();
  const within = { timeoutMilliseconds: 20_000, wholeRequestWithinMilliseconds: 60_000 };
  const route = 'GET /auth/session';
  // Silence alone is measured by the platform.
  const soonSilent = { ...within, timeoutMilliseconds: 50 };
  const impatient = createFinishingVorbels(vorbels.address, soonSilent, timers);
  vorbels.script(route, { delivery: 'silent' });
  expect(await impatient.whoIsSignedIn('the token')).toEqual(signedInNotSaid);
  expect(impatient.fellSilent()).toBe(true);

  const client = createFinishingVorbels(vorbels.address, within, timers);
  vorbels.script(route, { delivery: { body: { pieceBytes: 1, everyMilliseconds: 500 } } });
  const asked = client.whoIsSignedIn('the token');
  await until('the question', () => vorbels.asked.length === 2);
  timers.pass(within.wholeRequestWithinMilliseconds);
  expect(await asked).toEqual(signedInNotSaid);
  expect(client.fellSilent()).toBe(true);
  vorbels.script(route, { delivery: { cutAfterBodyBytes: 9 } });
  expect(await client.whoIsSignedIn('the token')).toEqual(signedInNotSaid);
  expect(client.fellSilent()).toBe(false);

  expect(await client.whoIsSignedIn('line\nbreak')).toEqual(signedInNotSaid);
  const endless = await portOf(
    createServer((_request, response) => void Readable.from(floodOfText()).pipe(response)),
  );
  const flooded = createFinishingVorbels(`http://127.0.0.1:${endless}`, within, timers);
  expect(await flooded.whoIsSignedIn('the token')).toEqual(signedInNotSaid);
  for (const address of ['ftp://127.0.0.1', 'nowhere', 'http://127.0.0.1:1']) {
    const unreached = createFinishingVorbels(address);
    expect(await unreached.controlRow('northby')).toBeNull();
    expect(unreached.fellSilent()).toBe(address.startsWith('http:'));
  }
});
