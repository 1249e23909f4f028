/** The finishing process from the desktop's messages to the bytes that ve-zevoda holds. */
import { execFileSync, spawn } from 'node:child_process';
import { createHash } from 'node:crypto';
import { once } from 'node:events';
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { expect, test, vi } from 'vitest';
import { NOTHING_HELD } from '../../testing/processes/forkedFinishing.ts';
import type { WhatTheFinishingIsAsked } from '../../protocol/finishMessages.ts';
import { LARGEST_REQUEST_BYTES } from '../../programs/finish/sending/uploadWire.ts';
import { temporaryFolder } from '../../testing/temporaryFolder.ts';
import { until } from '../../testing/until.ts';
import {
  A_BUSY_COMPUTER_TAKES_AT_MOST,
  aStoppedRecording,
  FINISH,
  startFinishing,
  startServers,
  TOKEN,
  type FinishingUnderTest,
  type Servers,
} from './finishUnderTest.ts';

// Twice the longest single wait, so that one wait can run out and fail by itself before the whole
// test does.
vi.setConfig({ testTimeout: 2 * A_BUSY_COMPUTER_TAKES_AT_MOST });

/** Frames so large that the recording takes two requests to send. */
const OF_TWO_REQUESTS = { frameBytes: 7000 };
const ALL_IS_SENT = 've-zevoda has all of it';

/** The second request is never answered, however late a busy computer cuts the upload. */
async function theUploadIsHalfWay({ uploads }: Servers, finishing: FinishingUnderTest) {
  // The first send is served and the second is left hanging, so when this returns one request is
  // done and another is open.
  uploads.doNext('send', 'asEver');
  uploads.doNext('send', 'stall');
  finishing.setUp();
  const sends = () => uploads.requests.filter(({ kind }) => kind === 'send');
  await until('the second request', () => sends().length === 2, A_BUSY_COMPUTER_TAKES_AT_MOST);
}

/** Expects one upload with the same bytes as the joined file, and gives its digest. */
async function sha256OfWhatArrived({ uploads }: Servers, folder: string): Promise<string> {
  const [upload, ...others] = await uploads.uploads();
  expect(others).toEqual([]);
  const arrived = readFileSync(upload?.path ?? '');
  expect(arrived.equals(readFileSync(join(folder, 'recording.mp4')))).toBe(true);
  return createHash('sha256').update(arrived).digest('hex');
}

test('a stopped recording with a gap arrives whole, and the sign-in is in nothing that is said', async () => {
  const runFolder = temporaryFolder();
  const servers = await startServers();
  const title = 'Mace Bearer Appointment';
  // The token is put into the title, a text that the process gives back with the recording, so a
  // leak would show wherever the title is repeated.
  const { id, folder } = aStoppedRecording(runFolder, { meetingTitle: `${title} ${TOKEN}` });
  const finishing = await startFinishing(runFolder, servers);
  finishing.setUp();
  await finishing.says(ALL_IS_SENT);

  const { sha256 } = JSON.parse(readFileSync(join(folder, 'finishing.json'), 'utf8'));
  expect(await sha256OfWhatArrived(servers, folder)).toBe(sha256);
  const probe = ['-v', 'error', '-count_packets', '-show_entries', 'stream=nb_read_packets'];
  // A frame lasts 1024 / 48000 s, so 30 s is 1406.25 frames. The second part starts at frame 1406
  // and has 1000 frames, which makes 2406.
  const packets = execFileSync('ffprobe', [
    ...probe,
    '-of',
    'csv=p=0',
    join(folder, 'recording.mp4'),
  ]);
  // The second part begins 30 s after the first.
  expect(packets.toString().trim()).toBe('2406');
  // 2406 frames last 51.3 s. The first part fills 1000 of the 1406 frames before the second, and
  // the 406 silent ones last 8.7 s. Both figures are expected in whole seconds, rounded down.
  expect(await finishing.recordings()).toMatchObject([
    {
      id,
      sending: 'sent',
      lengthSeconds: 51,
      silenceFilledSeconds: 8,
      meetingTitle: `${title} [the session token]`,
    },
  ]);

  // The percent-encoded form has its hex digits in capitals, such as %2B for the plus. Lower case
  // gives %2b, which means the same in an address.
  const encoded = encodeURIComponent(TOKEN);
  // None of these is a call that the process knows. A refused call is logged with its name, which
  // makes it a way to try what the log does with a token.
  for (const call of [TOKEN, encoded, encoded.toLowerCase(), 'bearer unknown']) {
    const answer = await finishing.ask({ call } as unknown as WhatTheFinishingIsAsked);
    expect(answer.ok).toBe(false);
  }
  await finishing.says('does not know: Bearer [the session token]');
  const log = readFileSync(join(runFolder, 'capture.log'), 'utf8');
  const allSaid = log + JSON.stringify(finishing.messages) + finishing.output();
  // This word stood after bearer in the last call, so it has to be replaced as well. No other
  // message may use it, or this fails.
  expect(allSaid).not.toContain('unknown');
  for (const form of [TOKEN, encoded, encoded.toLowerCase()]) expect(allSaid).not.toContain(form);
});

test('killed in mid-upload, it asks what arrived and goes on from there', async () => {
  const runFolder = temporaryFolder();
  const servers = await startServers();
  const { folder } = aStoppedRecording(runFolder, OF_TWO_REQUESTS);
  const first = await startFinishing(runFolder, servers);
  await theUploadIsHalfWay(servers, first);
  first.child.kill('SIGKILL');
  await first.close();
  const before = servers.uploads.requests.length;

  const second = await startFinishing(runFolder, servers);
  second.setUp();
  await second.says(ALL_IS_SENT);
  // There is no create among them: the second process finds the upload that the first began, asks
  // how far it got and sends from there.
  expect(servers.uploads.requests.slice(before).map(({ kind }) => kind)).toEqual(['ask', 'send']);
  expect(servers.uploads.requests.at(-1)?.offset).toBe(LARGEST_REQUEST_BYTES);
  await sha256OfWhatArrived(servers, folder);
});

test('a broadcast that begins cuts the send, and nothing is asked or sent until it ends', async () => {
  const runFolder = temporaryFolder();
  const servers = await startServers();
  const { folder } = aStoppedRecording(runFolder, OF_TWO_REQUESTS);
  const finishing = await startFinishing(runFolder, servers);
  await theUploadIsHalfWay(servers, finishing);
  const live = { ...NOTHING_HELD, recording: 'abc-99-20261014T090507Z', broadcasting: true };
  finishing.captureHolds(live);
  await finishing.says('the send in hand is cut, as this computer has begun to broadcast');
  expect(finishing.messages.findLast(({ kind }) => kind === 'sending')).toMatchObject({
    going: false,
  });

  const asked = () => [servers.vorbels.asked.length, servers.uploads.requests.length];
  // Counted after the cut, so earlier requests do not matter. Both counts must stay the same
  // through a run that is asked for during the broadcast.
  const before = asked();
  finishing.run('byItself');
  await finishing.says('this computer is broadcasting, so nothing is done until it has stopped');
  expect(await finishing.recordings()).toMatchObject([
    { sending: 'waiting', waitingFor: 'theBroadcast' },
  ]);
  expect(asked()).toEqual(before);

  // The process is told that nothing is held before the run is asked for, as it would otherwise
  // still take the computer to be broadcasting.
  finishing.captureHolds(NOTHING_HELD);
  finishing.run('broadcastingEnded');
  await finishing.says(ALL_IS_SENT);
  // One create in the whole test means that the send after the broadcast went on with the same
  // upload.
  const creates = servers.uploads.requests.filter(({ kind }) => kind === 'create');
  expect(creates).toHaveLength(1);
  await sha256OfWhatArrived(servers, folder);
});

test('started without a run folder, it says why it cannot start', async () => {
  const child = spawn(process.execPath, [FINISH], { stdio: ['ignore', 'ignore', 'pipe', 'ipc'] });
  // Both are awaited together, so that the exit is listened for while the text is still being read
  // and cannot be missed.
  const [said, [exitCode]] = await Promise.all([text(child.stderr!), once(child, 'exit')]);
  expect(said).toMatch(/^the finishing process could not start: .*--run-folder=/);
  expect(exitCode).toBe(1);
});
