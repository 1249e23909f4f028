/** Whatever vorbels does, the meeting is sent and recorded, and On air is said only when it is true. */
import { expect, test } from 'vitest';
import type { Script } from '../../practice/http/scriptedServer.ts';
import type { OnAirJudgement } from '../../protocol/captureProtocol.ts';
import { temporaryFolder } from '../../testing/temporaryFolder.ts';
import { startCapture, startServers } from './captureUnderTest.ts';

/**
 * A frame holds 1024 samples and 48 of them pass in a millisecond, so this is about 21.33 ms.
 */
const A_FRAME_MILLISECONDS = 1024 / 48;

/**
 * Each script goes to both addresses that the capture asks, and `becomes` is the judgement
 * expected once the last truthful answer has gone stale. An answer that comes late but whole still
 * counts, while one that is never finished or lacks its parts falls back to `starting`.
 */
const CONDUCTS: { vorbels: string; script: Script; becomes: OnAirJudgement }[] = [
  { vorbels: 'never answers', script: { delivery: 'silent' }, becomes: 'starting' },
  {
    vorbels: 'trickles its answers',
    script: { delivery: { body: { pieceBytes: 1, everyMilliseconds: 500 } } },
    becomes: 'starting',
  },
  {
    vorbels: 'answers slowly, but in time',
    script: { delivery: { head: { afterMilliseconds: 1500 } } },
    becomes: 'onAir',
  },
  {
    vorbels: 'says half of an answer',
    script: { answer: { body: { success: 1, state: 'live', ingest: { bytesInRate: 'lots' } } } },
    becomes: 'starting',
  },
  {
    vorbels: 'forgets the meeting',
    script: { answer: { body: { success: 1, state: 'offline', ctrl: { action: 'offline' } } } },
    becomes: 'noLongerLive',
  },
];

test('a vorbels that is silent, slow, trickling or lying holds nothing up', async () => {
  const ends = await Promise.all(CONDUCTS.map(howItEndsWith));
  expect(ends).toEqual(
    CONDUCTS.map(({ vorbels, becomes }) => ({ vorbels, becomes, soundIsWhole: true })),
  );
});

/**
 * The meeting must be on air by truthful answers before the script changes, or `starting` could
 * simply be the state it never left.
 */
async function howItEndsWith({ vorbels, script }: (typeof CONDUCTS)[number]) {
  const servers = await startServers();
  const capture = await startCapture(temporaryFolder());
  servers.startTheMeeting();
  await capture.goesLive(servers.meeting);
  await capture.shows({ onAir: 'onAir' });
  for (const what of ['stream', 'ctrl']) {
    servers.vorbels.script(`GET /info/${what}/:council`, script);
  }
  // The last answer stays fresh for eight seconds.
  await capture.records(10);
  // Read before the stop, which waits until the status is back to not capturing.
  const becomes = capture.status().onAir;
  await capture.stops();

  const [stream, ...others] = servers.streaming.published;
  const times = stream?.frames.map(({ timestamp }) => timestamp) ?? [];
  const { parts } = await capture.recording();
  // Whole means one publish, one part and over ten seconds of frames. Timestamps are whole or
  // rounded milliseconds, so neighbours 21 or 22 ms apart pass the limit of about 22.33, while one
  // missing frame leaves about 43 and fails.
  const soundIsWhole =
    others.length === 0 &&
    parts.length === 1 &&
    (parts[0]?.length ?? 0) * A_FRAME_MILLISECONDS > 10_000 &&
    times.every((time, at) => at === 0 || time - (times[at - 1] ?? 0) < A_FRAME_MILLISECONDS + 1);
  return { vorbels, becomes, soundIsWhole };
}
