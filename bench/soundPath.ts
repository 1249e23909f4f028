/**
 * A minute of live tone through the sound path and a real encoder: what the path costs this process,
 * without ffmpeg, and how old a frame's last sample is when the frame comes out.
 */
import { setTimeout } from 'node:timers/promises';
import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';
import { realPrograms } from '../shell/capture/capture/programs.ts';
import { createSoundPath } from '../shell/capture/sound/soundPath.ts';
import { THE_TONE } from '../shell/capture/sound/soundSource.ts';
import { startSecondTicks } from '../shell/capture/sound/ticks.ts';
import { millisecondsBeforeFrame } from '../shell/shared/sound/soundFormat.ts';

const SECONDS_MEASURED = 60;
/** The compiler's work and the first frames belong to no later minute. */
const SECONDS_TO_WARM_UP = 10;

export async function run(): Promise<void> {
  const ticks = startSecondTicks();
  const programs = realPrograms(process.env['ONDRAVAL_FFMPEG'] || 'ffmpeg', 'linux', () => {});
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
  const began = performance.now();
  const processorBefore = process.cpuUsage();
  await setTimeout(SECONDS_MEASURED * 500);
  // Not from the start: a collection throws compiled code away, which then comes back.
  const memoryHalfWay = memoryInUse();
  await setTimeout(SECONDS_MEASURED * 500);
  const { user, system } = process.cpuUsage(processorBefore);
  const milliseconds = performance.now() - began;
  const agesMeasured = ages.toSorted((one, other) => one - other);
  const memoryGrown = memoryInUse() - memoryHalfWay;
  await path.stop();
  ticks.stop();

  const age = (share: number) =>
    `${(agesMeasured[Math.floor(share * (agesMeasured.length - 1))] ?? Number.NaN).toFixed(0)} ms`;
  console.table({
    'processor, of one core (aim: under 2 %)': `${((user + system) / milliseconds / 10).toFixed(2)} %`,
    'memory grown in the second half': `${(memoryGrown / 1024).toFixed(0)} KiB`,
    frames: agesMeasured.length,
    'age of the last sample, median (43 ms are the encoder)': age(0.5),
    'the same, 99 of 100': age(0.99),
    'the same, oldest': age(1),
  });
}

/** What is left once everything that can be let go of has been. */
function memoryInUse(): number {
  setFlagsFromString('--expose-gc');
  const collect: unknown = runInNewContext('gc');
  if (typeof collect === 'function') collect();
  const { heapUsed, external } = process.memoryUsage();
  return heapUsed + external;
}
