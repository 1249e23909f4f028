import { expect, test } from 'vitest';
import { createHostBench, type HostBench } from '../../../../testing/benches/hostBench.ts';
import { MESSAGE_NO_ADJOURNMENT_SOUND } from '../answers.ts';

const TAKEN = { ok: true };
const A_SOUND = { adjournmentSamples: new Uint8Array(4) };

/** What the room was replaced by, in the order in which the sound path was told. */
function replacements({ lines }: HostBench): string[] {
  return lines.flatMap((line) => /the room is (.*) from now/.exec(line)?.[1] ?? []);
}

test('Mute lasts for as long as the screens say that it is held, and a moment more', async () => {
  const bench = createHostBench();
  await bench.goLive();
  for (let hold = 0; hold < 20; hold += 1) {
    expect(bench.host.holdMute()).toEqual(TAKEN);
    bench.pass(hold === 7 ? 1499 : 500);
  }
  expect(bench.host.status().muted).toBe(true);
  bench.pass(999);
  expect(bench.host.status().muted).toBe(true);
  bench.pass(1);
  expect(bench.told.at(-1)?.muted).toBe(false);
  expect(bench.lines).toContain(
    'Mute let go after 1.5 s with no word that it is still held; largest gap between holds: 1499 ms',
  );

  bench.host.holdMute();
  expect(bench.host.letGoOfMute()).toEqual(TAKEN);
  expect(bench.lines).toContain(
    'Mute let go; largest gap between holds: none, as it was held once',
  );
  expect(replacements(bench)).toHaveLength(4);
});

test('Mute that is held as a broadcast ends does nothing to the next one', async () => {
  const bench = createHostBench();
  await bench.goLive();
  bench.host.holdMute();
  bench.host.stop(false, 'broadcastPage');
  await bench.over();
  bench.pass(1000);
  await bench.goLive();
  bench.host.holdMute();
  bench.pass(1000);
  expect(bench.host.status().muted).toBe(true);
});

test('silence wins over the adjournment sound, which is heard once neither paused nor muted', async () => {
  const bench = createHostBench(A_SOUND);
  const { host } = bench;
  await bench.goLive();
  host.holdMute();
  host.pause();
  host.adjournmentSoundOn();
  expect(bench.said('switched on, heard once neither paused nor muted')).toBe(true);
  host.letGoOfMute();
  expect(host.status()).toMatchObject({ paused: true, muted: false, adjournmentSound: true });
  await expect.poll(() => bench.notes()).toMatchObject({ adjournmentSound: true });
  host.endThePause(false);
  host.adjournmentSoundOff();
  await expect.poll(() => bench.notes()).toMatchObject({ adjournmentSound: false });
  expect(replacements(bench)).toEqual([
    'replaced by silence',
    'replaced by the adjournment sound',
    'given as it is',
  ]);
});

test('an adjournment sound that could not be read is refused, and its end is not', async () => {
  const bench = createHostBench();
  const { host } = bench;
  await bench.goLive();
  expect(host.adjournmentSoundOn()).toEqual({ ok: false, message: MESSAGE_NO_ADJOURNMENT_SOUND });
  expect(host.adjournmentSoundOff()).toEqual(TAKEN);
});

test('a pause is noted for whoever carries the meeting on, and On air is earned again after it', async () => {
  const bench = createHostBench();
  const { host } = bench;
  await bench.goLive();
  bench.tick(21);
  bench.vorbelsSaysOfTheStream({});
  expect(host.status().onAir).toBe('onAir');
  const pausedAtClock = bench.clocks.wall;
  bench.vorbelsSaysOfTheStart(5);
  host.pause();
  bench.tick(3);
  host.pause();
  expect(host.status()).toMatchObject({ onAir: 'paused', paused: true, pausedForSeconds: 3 });
  await expect.poll(() => bench.notes()).toMatchObject({ pausedAtClock });

  host.endThePause(true);
  bench.vorbelsSaysOfTheStart(6);
  expect(host.status()).toMatchObject({ onAir: 'starting', paused: false, pausedForSeconds: 0 });
  const started = { startedAtMs: 5, lastStartedAtMs: 6 };
  await expect.poll(() => bench.notes()).toMatchObject({ pausedAtClock: null, ...started });
  bench.vorbelsSaysOfTheStream({});
  expect(host.status().onAir).toBe('onAir');
  await bench.record(1);
  host.stop(false, 'broadcastPage');
  await bench.over();
  expect((await bench.notes()).evidence?.timesVorbelsDroppedTheMeeting).toBe(1);
});
