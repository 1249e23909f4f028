/*
 * Kills a capture process in the middle of a pause and lets a second one take over its recording
 * from the same run folder. The second records at once, as a new part, but sends nothing until the
 * officer's answer comes. The notes, the sound of both parts and the ends of both streams are then
 * compared with that course of events.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { isInUse } from '../../programs/recordings/running/programReader.ts';
import { MESSAGE_ANSWER_WANTED } from '../../programs/capture/host/answers.ts';
import { decodedSound, FFMPEG } from '../../testing/sound/decodedSound.ts';
import { temporaryFolder } from '../../testing/temporaryFolder.ts';
import { until } from '../../testing/until.ts';
import { howTheStreamsEnded, startCapture, startServers } from './captureUnderTest.ts';

test('a meeting killed in its pause is carried on paused, once the officer says that it goes on', async () => {
  const runFolder = temporaryFolder();
  const servers = await startServers();
  const { meeting } = servers;
  const first = await startCapture(runFolder, { ONDRAVAL_FFMPEG: FFMPEG });
  await first.goesLive(meeting);
  await first.records(1);
  await first.does({ call: 'pause' });
  // Recording goes on through the pause, which gives the first part its silence after the room.
  await first.records(1);
  const { id } = await first.recording();
  // An ffmpeg may not end with its capture process, as when it waits for its microphone.
  const [encoder] = JSON.parse(readFileSync(join(runFolder, 'running.json'), 'utf8')).programs;
  // A halted process leaves a SIGTERM pending until it continues, and only SIGKILL ends it as it
  // stands.
  process.kill(encoder.pid, 'SIGSTOP');
  // Kills the capture process alone, so that the halted encoder is left behind for the next one to
  // find.
  first.child.kill('SIGKILL');
  await first.close();

  const second = await startCapture(runFolder);
  expect(second.said('is still running: ended')).toBe(true);
  await until('the encoder to be gone', () => !isInUse(encoder.pid));
  const { vorbelsAddress, publishAddress, publishUser, publishPassword } = meeting;
  const to = { publishAddress, publishUser, publishPassword };
  await second.does({ call: 'resume', recording: id, vorbelsAddress });
  expect(second.messages).toContainEqual({ kind: 'showTheWindow' });
  expect(second.status()).toMatchObject({
    phase: 'resuming',
    sendingToWowza: false,
    paused: true,
    answerWanted: { because: 'couldNotTell' },
  });
  // While the question is open an ordinary connect is turned down, and the only stream published
  // is still the first process's.
  expect(await second.ask({ call: 'connect', to })).toEqual({
    ok: false,
    message: MESSAGE_ANSWER_WANTED,
  });
  // Recorded before the question is answered, so the second part begins with silence from the
  // pause.
  await second.records(1);
  expect(servers.streaming.published).toHaveLength(1);

  await second.does({ call: 'carryOnAfterTheQuestion', to });
  await second.shows({ phase: 'live', link: 'connected', paused: true, answerWanted: null });
  await second.does({ call: 'endThePause', startedAgain: false });
  await second.records(2);
  await second.stops();

  const { notes, parts } = await second.recording();
  expect(notes).toMatchObject({
    state: 'stopped',
    answerWanted: null,
    pausedAtClock: null,
    parts: [
      { file: 'part-1.aac', confirmed: true },
      { file: 'part-2.aac', confirmed: true },
    ],
  });
  expect(parts.map(whatIsHeard)).toEqual(['the room, then silence', 'silence, then the room']);
  expect(await howTheStreamsEnded(servers)).toEqual(['cut', 'stopped']);
});

/** Listens to a moment in the middle of the first half second, and one in the middle of the last. */
function whatIsHeard(frames: Uint8Array[]): string {
  const samples = decodedSound(frames.map((sound, number) => ({ number, sound, from: 'room' })));
  // At 48,000 samples a second, 2400 samples are 50 milliseconds, and 12,000 lie a quarter of a
  // second from either end. A stretch is looked at because a single sample of a sound can be near
  // zero. With no samples at all, both moments count as silence.
  const at = (begin: number) =>
    samples.subarray(begin, begin + 2400).some((sample) => Math.abs(sample) > 100)
      ? 'the room'
      : 'silence';
  return `${at(12_000)}, then ${at(samples.length - 12_000)}`;
}
