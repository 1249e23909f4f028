/*
 * Runs the capture host as if on a Mac, with a shell script in the place of ffmpeg and a made-up
 * answer from sysctl. The script lists whatever a file beside it holds, so rewriting that file
 * plugs and unplugs inputs, and a second file makes the listing crash. Ticks are given by hand,
 * one for each loud level heard, which ties the host's tick counts to sound that really arrived.
 * The steps build on each other: the crash is tried while the chosen input is in use, and only
 * then is that input taken away.
 */
import { chmodSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { SILENCE_DECIBELS } from '../../protocol/captureProtocol.ts';
import { lastWokeReaderFor } from '../../programs/capture/host/losses/lastWake.ts';
import { INPUTS_LISTED_EVERY_TICKS } from '../../programs/capture/warnings/warningRules.ts';
import { createSoundPrograms } from '../../programs/capture/process/soundPrograms.ts';
import { thisComputer, type Computer } from '../../programs/shared/processes/computer.ts';
import { FFMPEG } from '../../testing/sound/decodedSound.ts';
import { createHostBench } from '../../testing/benches/hostBench.ts';
import { temporaryFolder } from '../../testing/temporaryFolder.ts';
import { until } from '../../testing/until.ts';

/**
 * An ffmpeg that lists what the file of inputs holds and reads any of them as a tone. In all else
 * it is the real one.
 */
const FFMPEG_OF_A_MAC = `#!/bin/sh
case "$*" in
  *list_devices*) cat "$0.inputs" >&2; [ -e "$0.crashes" ] && kill -SEGV $$; exit 1 ;;
  *avfoundation*) exec "${FFMPEG}" -loglevel error -re -f lavfi -i sine -ac 1 -ar 48000 -f s16le pipe:1 ;;
  *) exec "${FFMPEG}" "$@" ;;
esac
`;

/**
 * Numbers the names from 0, as in `[0] Mixer` and `[1] Webcam`. These are not the host's ids:
 * there Webcam is input 2, and 0 stands for no particular input.
 */
function listingOf(...names: string[]): string {
  const lines = ['AVFoundation audio devices:', ...names.map((name, at) => `[${at}] ${name}`)];
  return lines.map((line) => `[AVFoundation indev @ 0x1] ${line}\n`).join('');
}

test('on a Mac the officer chooses among the inputs that ffmpeg lists, and changes it in the meeting', async () => {
  const ffmpeg = join(temporaryFolder(), 'ffmpeg');
  const plugged = (...names: string[]) => writeFileSync(`${ffmpeg}.inputs`, listingOf(...names));
  writeFileSync(ffmpeg, FFMPEG_OF_A_MAC);
  chmodSync(ffmpeg, 0o755);
  plugged('Mixer', 'Webcam');

  const aMac: Computer = {
    ...thisComputer,
    platform: 'darwin',
    environment: { ...thisComputer.environment, ONDRAVAL_FFMPEG: ffmpeg },
    run: async (program, programArguments, within) =>
      program === '/usr/sbin/sysctl'
        ? '{ sec = 1700000000, usec = 0 }'
        : thisComputer.run(program, programArguments, within),
  };
  const lines: string[] = [];
  const programs = createSoundPrograms({
    computer: aMac,
    packedFfmpeg: null,
    resourcesFolder: null,
    running: { programStarted: () => () => {} },
    log: (line) => void lines.push(line),
    monotonicMilliseconds: () => performance.now(),
  });
  const reader = lastWokeReaderFor(aMac, (line) => void lines.push(line));
  // The 1,700,000,000 seconds that sysctl gives come back as milliseconds.
  expect(await reader.lastWokeAtClock()).toBe(1_700_000_000_000);

  let levelsHeard = 0;
  const bench = createHostBench({
    platform: aMac.platform,
    ...programs,
    // A silent level is not counted, so a tick waits for the tone itself and not merely for a
    // reader that runs.
    tellLevel: ({ peak }) => void (levelsHeard += Number(peak > SILENCE_DECIBELS)),
  });
  const { host } = bench;
  /** Ticks once for each tenth of a second that the reader gives, however long its program takes. */
  const ticksOfSound = async (ticks: number) => {
    for (let tick = 0; tick < ticks; tick += 1) {
      const before = levelsHeard;
      await until('sound', () => levelsHeard > before);
      bench.tick();
    }
  };
  const choose = (name: string) =>
    host.chooseInput(host.status().inputs.find((input) => input.name === name)?.id ?? 0);

  await bench.goLive();
  expect(host.status()).toMatchObject({ inputInUse: 0, warnings: ['noInputChosen'] });
  choose('Mixer');
  await ticksOfSound(8);
  choose('Webcam');
  await ticksOfSound(5);
  expect(host.status()).toMatchObject({ inputInUse: 2, inputChosen: 2, warnings: [] });

  // A crash of the program that lists them says nothing of the microphone in use.
  const linesBefore = lines.length;
  writeFileSync(`${ffmpeg}.crashes`, '');
  // The crashing listing names no inputs at all. Were it believed, Webcam would count as
  // unplugged.
  plugged();
  // The 8 and 5 ticks given above are taken off, so that the sum reaches the next listing.
  await ticksOfSound(INPUTS_LISTED_EVERY_TICKS - 13);
  await until('the listing that crashed', () => lines.length > linesBefore);
  expect(host.status()).toMatchObject({ inputInUse: 2, warnings: [] });
  rmSync(`${ffmpeg}.crashes`);
  plugged('Mixer');
  await ticksOfSound(INPUTS_LISTED_EVERY_TICKS);
  // Mixer is still plugged in, yet the host falls back to input 0 and warns, as Mixer is no longer
  // the input chosen.
  await until('the next listing', () => host.status().inputInUse === 0);
  expect(host.status().warnings).toEqual(['inputUnplugged']);

  host.stop(false, 'broadcastPage');
  await bench.over();
  // Neither the changes of input nor the loss of one begins a new part.
  expect((await bench.notes()).parts).toHaveLength(1);
  expect(bench.told.at(-2)?.recordedSeconds).toBeGreaterThanOrEqual(1);
});
