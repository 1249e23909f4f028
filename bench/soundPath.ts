/**
 * A minute of live tone through the sound path and a real encoder: what the path costs this process,
 * without ffmpeg, and how old a frame's last sample is when the frame comes out.
 */
import { setTimeout } from 'node:timers/promises';
import { realPrograms } from '../programs/capture/sound/programs.ts';
import { createSoundPath } from '../programs/capture/sound/soundPath.ts';
import { THE_TONE } from '../programs/capture/sound/soundSource.ts';
import { startSecondTicks } from '../programs/capture/sound/ticks.ts';
import { millisecondsBeforeFrame } from '../programs/shared/sound/soundFormat.ts';
import { FFMPEG } from '../testing/sound/decodedSound.ts';
import { bytesInMemory } from './measuring/bytesInMemory.ts';

const SECONDS_MEASURED = 60;
/** The compiler's work and the first frames are not typical of a meeting. */
const SECONDS_TO_WARM_UP = 30;

export async function run(): Promise<void> {
  const ticks = startSecondTicks();
  const programs = realPrograms(FFMPEG, 'linux', () => {});
  let toneBeganAt = 0;
  let ages: number[] = [];
  const path = createSoundPath(
    {
      startReader(source) {
        toneBeganAt = performance.now();
        return programs.startReader(source);
      },
      startEncoder: () => programs.startEncoder(),
    },
    {
      frame({ number }) {
        ages.push(performance.now() - toneBeganAt - millisecondsBeforeFrame(number + 1));
      },
      level() {},
      trouble: console.error,
      mended: console.error,
      log() {},
      switchBegins() {},
      switchEnded() {},
    },
    {
      ticks,
      firstSource: THE_TONE,
      monotonicMilliseconds: () => performance.now(),
      adjournmentSamples: null,
      keepSamplesIn: null,
    },
  );
  path.openGate();
  path.start();
  await setTimeout(SECONDS_TO_WARM_UP * 1000);

  ages = [];
  const firstHalf = await processorTaken(SECONDS_MEASURED / 2);
  // Memory is compared from half-way on: clearing it throws compiled code away, which then comes
  // back.
  const memoryHalfWay = bytesInMemory();
  const secondHalf = await processorTaken(SECONDS_MEASURED / 2);
  const memoryGrown = bytesInMemory() - memoryHalfWay;
  const agesMeasured = ages.toSorted((one, other) => one - other);
  await path.stop();
  ticks.stop();

  // A busy or virtual machine spends time on waking alone. That is measured here, as the path wakes
  // for samples and frames.
  const waking = setInterval(() => {}, 10);
  const wakingAlone = await processorTaken(SECONDS_MEASURED / 6);
  clearInterval(waking);

  const age = (share: number) =>
    `${(agesMeasured[Math.floor(share * (agesMeasured.length - 1))] ?? Number.NaN).toFixed(0)} ms`;
  console.table({
    'processor, of one core (aim: under 2 %)': `${((firstHalf + secondHalf) / 2).toFixed(2)} %`,
    'processor of a process that only wakes as often': `${wakingAlone.toFixed(2)} %`,
    'memory grown in the second half': `${(memoryGrown / 1024).toFixed(0)} KiB`,
    frames: agesMeasured.length,
    'age of the last sample, median (the encoder has 43 ms, and waits for 4 frames)': age(0.5),
    'the same, 99 of 100': age(0.99),
    'the same, oldest': age(1),
  });
}

/** The processor time used, in hundredths of one core. */
async function processorTaken(seconds: number): Promise<number> {
  const began = performance.now();
  const before = process.cpuUsage();
  await setTimeout(seconds * 1000);
  const { user, system } = process.cpuUsage(before);
  return (user + system) / 10 / (performance.now() - began);
}
