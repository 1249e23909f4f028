/** The whole way from an input to numbered frames, while its programs are killed and frozen. */
import { expect, onTestFinished, test } from 'vitest';
import { realPrograms, type Programs } from '../../programs/capture/sound/programs.ts';
import { readerArgumentsAround, startReader } from '../../programs/capture/sound/reading/reader.ts';
import { toneSamples } from '../../programs/capture/sound/reading/toneSource.ts';
import { createSoundPath } from '../../programs/capture/sound/soundPath.ts';
import { THE_TONE } from '../../programs/capture/sound/soundSource.ts';
import type { RunningProgram } from '../../programs/shared/processes/runningProgram.ts';
import { SAMPLES_IN_A_FRAME, type SoundFrame } from '../../programs/shared/sound/soundFormat.ts';
import { decodedSound, FFMPEG } from '../../testing/sound/decodedSound.ts';
import { createHandTicks } from '../../testing/handTicks.ts';
import { until } from '../../testing/until.ts';

/** Ticks come faster than once a second, so that frozen programs are found sooner. */
const MILLISECONDS_BETWEEN_TICKS = 400;

/**
 * Starts a sound path on real programs and keeps its frames and every program it starts, the
 * newest last. Without `startReaderInstead` the readers are the real ones, though the tone is the
 * first source.
 */
function begin(startReaderInstead?: Programs['startReader']) {
  const frames: SoundFrame[] = [];
  const started = { readers: [] as RunningProgram[], encoders: [] as RunningProgram[] };
  const real = realPrograms(FFMPEG, process.platform, () => {});
  const ticks = createHandTicks();
  const timer = setInterval(() => ticks.tick(), MILLISECONDS_BETWEEN_TICKS);
  const path = createSoundPath(
    {
      startReader: (source) =>
        kept(started.readers, (startReaderInstead ?? real.startReader)(source)),
      startEncoder: () => kept(started.encoders, real.startEncoder()),
    },
    {
      frame: (frame) => void frames.push(frame),
      level() {},
      trouble() {},
      mended() {},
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
  // Stops the path even when the test fails halfway, so that no program is left running. A test
  // may have stopped it before.
  onTestFinished(async () => {
    clearInterval(timer);
    await path.stop();
  });
  path.openGate();
  path.start();
  // Counts from the moment of the call, so frames that came earlier do not shorten the wait.
  const moreFrames = async (count: number) => {
    const before = frames.length;
    await until(`${count} more frames`, () => frames.length >= before + count);
  };
  return { path, frames, started, moreFrames };
}

function kept(programs: RunningProgram[], program: RunningProgram): RunningProgram {
  programs.push(program);
  return program;
}

/**
 * Without a program the id becomes NaN, which `process.kill` refuses with an error. A 0 would
 * signal this test's own process group.
 */
function strike(program: RunningProgram | undefined, signal: 'SIGKILL' | 'SIGSTOP'): void {
  process.kill(program?.processId ?? Number.NaN, signal);
}

test('encoders killed and frozen cost the tone neither a frame nor its phase', async () => {
  const { path, frames, started, moreFrames } = begin();
  await moreFrames(30);
  // A killed encoder is seen to end, but a stopped one stays alive and silent, and can be found
  // only by its lack of output.
  for (const signal of ['SIGKILL', 'SIGSTOP'] as const) {
    strike(started.encoders.at(-1), signal);
    await moreFrames(60);
  }
  await path.stop();

  const { samplesRead, framesOut, encoderRestarts } = path.counts();
  expect(encoderRestarts).toBeGreaterThanOrEqual(2);
  // Numbers equal places, so no frame is lost, doubled or out of order across the restarts.
  expect(frames.map(({ number }) => number)).toEqual(frames.map((_, place) => place));
  // All frames come from the room, with no filler. The last may be only partly filled, hence the
  // rounding up: samples for 97.5 frames give 98.
  expect(framesOut).toEqual({
    room: Math.ceil(samplesRead / SAMPLES_IN_A_FRAME),
    silence: 0,
    filler: 0,
  });
  // The tone is worked out anew from sample 0 and compared sample by sample with what the frames
  // decode to. A sample lost or doubled at a restart would shift all that follows.
  const given = new Int16Array(toneSamples(0, samplesRead).buffer);
  const heard = decodedSound(frames);
  // The edges of the sound are left out, as an encoder has nothing before or after them to go by.
  const edge = 4 * SAMPLES_IN_A_FRAME;
  const errors = given
    .subarray(edge, -edge)
    .map((size, at) => Math.abs(size - (heard[at + edge] ?? Infinity)));
  // Reduced step by step, as at least 150 frames hold more samples than can reliably be spread
  // into one call of `Math.max`.
  expect(errors.reduce((largest, error) => Math.max(largest, error))).toBeLessThan(600);
});

test('readers killed and frozen are replaced, and frames go on meanwhile', async () => {
  // `-re` makes ffmpeg give the sine at the speed of a real input instead of as fast as it can.
  const anInput = readerArgumentsAround(['-re', '-f', 'lavfi', '-i', 'sine=997:r=48000']);
  const { path, frames, started, moreFrames } = begin(() => startReader(FFMPEG, anInput, () => {}));
  await moreFrames(30);
  for (const signal of ['SIGKILL', 'SIGSTOP'] as const) {
    const before = path.counts();
    strike(started.readers.at(-1), signal);
    await until('another reader', () => path.counts().readerRestarts > before.readerRestarts);
    // Filler also moves the frames on, so only frames of the room show that the new reader is
    // heard.
    await until('the room', () => path.counts().framesOut.room > before.framesOut.room + 30);
  }
  await path.stop();

  const { samplesRead, samplesOfFiller } = path.counts();
  expect(samplesOfFiller).toBeGreaterThan(0);
  expect(frames.map(({ number }) => number)).toEqual(frames.map((_, place) => place));
  // Filler stands in for sound while no reader delivers, so samples read and samples filled
  // together account for every frame.
  expect(frames).toHaveLength(Math.ceil((samplesRead + samplesOfFiller) / SAMPLES_IN_A_FRAME));
});
