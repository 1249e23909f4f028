/*
 * Drives the capture host through a bench that gives the test charge of connections and clocks,
 * and checks how a broadcast, or a recording of the room alone, begins. The first two tests follow
 * a prepared meeting: one as far as live, one into a core that cannot prepare. The last two start
 * without a meeting, and look at the folder names on the disk as well as at the answers.
 */
import { existsSync, mkdirSync, readdirSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import {
  BENCH_OPENS_AT_CLOCK,
  MEETING_TO_PREPARE,
  createHostBench,
} from '../../../../testing/benches/hostBench.ts';
import { recordingId } from '../../../recordings/recordingsFolder.ts';
import {
  MESSAGE_NOT_A_COUNCIL,
  MESSAGE_NOT_PREPARED,
  MESSAGE_NOT_YET_ACCEPTED,
} from '../answers.ts';

test('a meeting goes live only once Wowza has accepted it, and until then nothing is on the disk', async () => {
  const bench = createHostBench();
  const { host } = bench;
  await host.prepare(MEETING_TO_PREPARE);
  // The refusal leaves the broadcast prepared, so the same one can be asked again once the
  // acceptance has come.
  expect(host.goLive()).toEqual({ ok: false, message: MESSAGE_NOT_YET_ACCEPTED });
  expect(host.status().phase).toBe('prepared');
  expect(existsSync(join(bench.runFolder, 'recordings'))).toBe(false);

  // An acceptance counts even when its connection has gone since: the meeting then begins with a
  // loss.
  bench.lastTry().accepted();
  bench.lastTry().ended({ how: 'lost', why: 'the line went' });
  expect(host.goLive()).toEqual({ ok: true });
  expect(host.status()).toMatchObject({ phase: 'live', attempt: 1, lostAt: BENCH_OPENS_AT_CLOCK });
});

test('a start that fails leaves nothing behind it', async () => {
  const bench = createHostBench({
    programsFor() {
      throw new Error('there is no ffmpeg to run');
    },
  });
  const refusal = { ok: false, message: MESSAGE_NOT_PREPARED };
  expect(await bench.host.prepare(MEETING_TO_PREPARE)).toEqual(refusal);
  // The watch is made before the core is asked to prepare, so a start that fails there has to shut
  // it down, and asks nothing else of it.
  expect(bench.asked).toEqual(['shutDown']);
  expect(bench.host.status().phase).toBe('idle');
  expect(await bench.host.recordOnly('abc')).toEqual(refusal);
});

test('the room is recorded alone for a council, and nothing is sent or asked', async () => {
  const bench = createHostBench();
  const { host, runFolder } = bench;
  // A capital, a hyphen and a name of 33 characters are each turned down before any folder is
  // made.
  for (const council of ['Abc', 'a-b', 'a'.repeat(33)]) {
    expect(await host.recordOnly(council)).toEqual({ ok: false, message: MESSAGE_NOT_A_COUNCIL });
  }
  // The name for the first second is taken beforehand, so the recording has to move on to the next
  // one: the id expected below is stamped 1000 ms later.
  const taken = recordingId('abc', 0, BENCH_OPENS_AT_CLOCK);
  mkdirSync(join(runFolder, 'recordings', taken), { recursive: true });
  expect(await host.recordOnly('abc')).toEqual({ ok: true });
  await bench.record(1);
  bench.tick(6);
  expect(bench.told.at(-1)).toMatchObject({
    phase: 'recordingOnly',
    link: 'connecting',
    recording: recordingId('abc', 0, BENCH_OPENS_AT_CLOCK + 1000),
    meetingId: 0,
    beganAgainAt: 0,
    liveForSeconds: 0,
    recordedSeconds: 1,
    onAir: null,
  });
  expect([bench.tries, bench.asked]).toEqual([[], []]);
  host.stop(false, 'broadcastPage');
  await bench.over();
  expect(await bench.notes()).toMatchObject({
    made: 'recordedWithoutOndraval',
    parts: [{ confirmed: true, sentToWowza: false }],
    evidence: null,
  });
});

test("a recording of the room alone gives up when a minute's names are taken", async () => {
  const { host, runFolder, said } = createHostBench();
  // Takes the names for seconds 0 to 59, which are all that one start tries.
  for (let second = 0; second < 60; second += 1) {
    const id = recordingId('abc', 0, BENCH_OPENS_AT_CLOCK + second * 1000);
    mkdirSync(join(runFolder, 'recordings', id), { recursive: true });
  }
  expect(await host.recordOnly('abc')).toEqual({ ok: false, message: MESSAGE_NOT_PREPARED });
  expect(said("60 seconds' names were taken")).toBe(true);
  // These are still the 60 made above: the refused start added none.
  expect(readdirSync(join(runFolder, 'recordings'))).toHaveLength(60);
});
