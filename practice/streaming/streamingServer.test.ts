/** ffmpeg, which we did not write, shows whether this server speaks RTMP as others do. */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { connect } from 'node:net';
import { buffer, text } from 'node:stream/consumers';
import { expect, onTestFinished, test } from 'vitest';
import { createPublisher } from '../../programs/capture/rtmp/publisher.ts';
import { certificateFor } from '../../testing/servers/certificate.ts';
import { FFMPEG } from '../../testing/sound/decodedSound.ts';
import { temporaryFolder } from '../../testing/temporaryFolder.ts';
import { until } from '../../testing/until.ts';
import type { StreamingServer, StreamingServerOptions } from './streaming.ts';
import { startStreamingServer } from './streamingServer.ts';

/**
 * The password holds a letter outside ASCII and an "@" and a "+", which have a meaning of their
 * own in addresses or queries. It goes into ffmpeg's address unencoded, and `hashOf` takes its
 * UTF-8 bytes, so the login works only if both sides hash the same bytes.
 */
const CREDENTIAL = { user: 'council', password: 'pä@ss+1' };

async function start(options: StreamingServerOptions = {}): Promise<StreamingServer> {
  const server = await startStreamingServer(options);
  // Vitest runs this whether the test passes or fails, so no test leaves its port or its sockets
  // open.
  onTestFinished(() => server.close());
  return server;
}

/** Gives the errors that ffmpeg wrote: none when all went well. */
async function ffmpegPublishes(address: string, seconds: number, pace: string[] = []) {
  const tone = ['-f', 'lavfi', '-i', `sine=sample_rate=48000:duration=${seconds}`];
  const sound = ['-c:a', 'aac', '-b:a', '64k', '-ac', '1', '-f', 'flv'];
  // The pace stands in front of the input because ffmpeg applies options such as `-re` to the
  // input that follows them.
  const ffmpeg = spawn(FFMPEG, ['-v', 'error', ...pace, ...tone, ...sound, address]);
  // Reading to the end of stderr also waits for ffmpeg to finish. Its exit code is not looked at:
  // with `-v error`, a failure shows as text.
  return await text(ffmpeg.stderr);
}

test.each(['rtmp', 'rtmps'])('takes what a signed-in ffmpeg publishes over %s', async (scheme) => {
  const server = await start({
    credential: CREDENTIAL,
    folder: temporaryFolder(),
    ...(scheme === 'rtmps' && { certificate: certificateFor() }),
  });
  const as = `${CREDENTIAL.user}:${CREDENTIAL.password}`;
  const address = `${scheme}://${as}@127.0.0.1:${server.port}/live/meeting`;
  expect(await ffmpegPublishes(address, 2)).toBe('');

  const [stream] = server.published;
  // ffmpeg does not wait to be answered.
  await until('the end', () => stream?.ended !== null);
  expect(stream).toMatchObject({
    application: 'live',
    streamName: 'meeting',
    user: 'council',
    metadata: { audiocodecid: 10, audiosamplerate: 48000, stereo: false },
    ended: 'stopped',
  });
  // In bits, 0x11 0x88 is 00010 0011 0001 000: object type 2 (AAC LC), rate index 3 (48000 Hz),
  // one channel. Whatever an encoder adds after these two bytes is left out.
  expect([...(stream?.soundConfig?.subarray(0, 2) ?? [])]).toEqual([0x11, 0x88]);
  // The credential exchange takes a connection for each step: one without a user, one that gets
  // the challenge, and one that answers it and publishes.
  expect(server.connections()).toBe(3);
  expect(server.faults).toEqual([]);

  // 2 s are 93.75 frames, and the encoder begins with one of its own.
  const times = stream?.frames.map((frame) => frame.timestamp) ?? [];
  expect(times.length).toBeGreaterThanOrEqual(94);
  // A frame of 1024 samples lasts 21.33 ms at 48000 Hz. In whole milliseconds the steps are 21, 21
  // and 22, which brings the fourth frame to 64.
  expect(times.slice(0, 4)).toEqual([0, 21, 42, 64]);

  const samples = ['-f', 's16le', '-ac', '1', 'pipe:1'];
  const player = spawn(FFMPEG, ['-v', 'error', '-i', stream?.file ?? '', ...samples]);
  // One channel of s16le has 2 bytes to a sample, and each AAC frame decodes to 1024 samples, so a
  // frame lost or spoiled in the file would make the count fall short.
  expect((await buffer(player.stdout)).length / 2).toBe(times.length * 1024);
});

test('turns a wrong password down, and a publisher without one', async () => {
  const server = await start({ credential: CREDENTIAL });
  const at = `127.0.0.1:${server.port}/live/meeting`;
  expect(await ffmpegPublishes(`rtmp://council:wrong@${at}`, 1)).toContain('reason=authfailed');
  expect(await ffmpegPublishes(`rtmp://${at}`, 1)).toContain('code=403 need auth');
  // Both were turned down at the connect, before `publishBegan` could add anything to the list.
  expect(server.published).toEqual([]);
});

test('refuses one stream and takes another', async () => {
  const server = await start();
  // Only the named stream is refused. The connect itself is still accepted, since a connection
  // that has named no stream follows the general conduct.
  server.behave('refuse', 'council-test');
  const at = `rtmp://127.0.0.1:${server.port}/live`;
  expect(await ffmpegPublishes(`${at}/council-test`, 1)).toContain('may not be published');
  expect(await ffmpegPublishes(`${at}/meeting`, 1)).toBe('');
  expect(server.published.map((stream) => stream.streamName)).toEqual(['meeting']);
});

test('drops a publisher in the middle of its sound', async () => {
  const server = await start();
  // Without `-re` ffmpeg would send its 30 s as fast as it can, and might be done before the drop.
  const publishing = ffmpegPublishes(`rtmp://127.0.0.1:${server.port}/live/meeting`, 30, ['-re']);
  await until('sound', () => (server.published[0]?.frames.length ?? 0) > 5);
  server.behave('drop');
  expect(await publishing).not.toBe('');
  expect(server.published[0]?.ended).toBe('cut');
});

test('leaves a publisher without any answer', async () => {
  const server = await start({ conduct: 'neverAnswer' });
  const publisher = connect(server.port, '127.0.0.1');
  await once(publisher, 'connect');
  // The version byte and the block sent below are just what a serving server waits for before it
  // greets, so silence here is due to the conduct.
  let answered = false;
  publisher.on('data', () => (answered = true));
  // The server closes once it has read to the end of this, and anything that it says comes before.
  publisher.end(Buffer.concat([Buffer.of(3), Buffer.alloc(1536)]));
  await once(publisher, 'close');
  expect(answered).toBe(false);
});

test('stops acknowledging what it goes on taking', async () => {
  const server = await start();
  const address = { host: '127.0.0.1', port: server.port, insideTls: false };
  const accepted = Promise.withResolvers<void>();
  const ended = Promise.withResolvers<unknown>();
  let acknowledgements = 0;
  const publisher = createPublisher({ ...address, application: 'live', streamName: 'a' }, null, {
    accepted: accepted.resolve,
    acknowledged: (counts) => (acknowledgements = counts.acknowledgements),
    ended: ended.resolve,
    log() {},
  });
  publisher.begin();
  await accepted.promise;
  const sound = new Uint8Array(700);
  // Sends the 50 frames that end at `upTo` and waits until the server holds that many in all, so
  // calls have to go up in steps of 50.
  const framesCome = async (upTo: number) => {
    for (let number = upTo - 50; number < upTo; number += 1) {
      publisher.send({ number, sound, from: 'room' });
    }
    await until('the frames', () => server.published[0]?.frames.length === upTo);
  };
  await framesCome(50);
  // 50 frames of 700 bytes are 35,000 bytes, far below the server's own window of 2,500,000, so
  // this wait ends only when the publisher has asked for a smaller window.
  await until('acknowledgements', () => acknowledgements > 0);
  server.behave('stopAcknowledging');
  // The server runs in this process, so the new conduct holds at once. Nothing sent after this
  // point may be acknowledged, which makes this figure the upper bound checked at the end.
  const { bytesSent } = publisher.counts();
  await framesCome(100);
  // The answer to the stop comes after all else that the server has said.
  publisher.stop();
  expect(await ended.promise).toEqual({ how: 'stopped', wowzaAnsweredTheStop: true });
  expect(publisher.counts().bytesAcknowledged).toBeLessThanOrEqual(bytesSent);
});
