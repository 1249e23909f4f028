/** Whatever happens to an encoder in mid-stream, listeners hear one unbroken sound. */
import { execFileSync } from 'node:child_process';
import { expect, test } from 'vitest';
import { createEncoderSupervisor } from '../shell/capture/sound/encoding/encoderSupervisor.ts';
import { createTroubles } from '../shell/capture/sound/troubles.ts';
import type { RunningProgram } from '../shell/shared/programs/runningProgram.ts';
import { adtsHeaderFor } from '../shell/shared/sound/adts.ts';
import { startEncoder } from '../shell/shared/sound/encoder.ts';
import { SAMPLES_IN_A_FRAME, type SoundFrame } from '../shell/shared/sound/soundFormat.ts';
import { until } from '../shell/testing/until.ts';

const FFMPEG = process.env['ONDRAVAL_FFMPEG'] || 'ffmpeg';
const SAMPLES_IN_A_PIECE = 5000;
const PEAK = 3000;

/** A prime frequency: a frame left out or given twice would break its phase. */
const sineAt = (sample: number) => PEAK * Math.sin((2 * Math.PI * 997 * sample) / 48_000);

test.each(['SIGKILL', 'SIGSTOP'] as const)(
  'an encoder that gets %s in mid-stream costs no frame and no sample',
  async (signal) => {
    const encoders: RunningProgram[] = [];
    const frames: SoundFrame[] = [];
    const supervisor = createEncoderSupervisor(
      () => {
        const encoder = startEncoder(FFMPEG, () => {});
        encoders.push(encoder);
        return encoder;
      },
      createTroubles({ trouble() {}, mended() {} }),
      { frame: (frame) => void frames.push(frame), log() {} },
    );
    let samplesTaken = 0;
    // Each call carries the sine on from where the last one ended, so the whole input is one wave
    // and its sample n is sineAt(n).
    const takeAPiece = () => {
      const piece = Int16Array.from({ length: SAMPLES_IN_A_PIECE }, (_, at) =>
        Math.round(sineAt(samplesTaken + at)),
      );
      samplesTaken += SAMPLES_IN_A_PIECE;
      supervisor.take(new Uint8Array(piece.buffer), 'room');
    };

    supervisor.start();
    for (const encoder of [1, 2, 3]) {
      const framesBefore = frames.length;
      // The condition feeds a piece at every look, so sound keeps coming while the test waits, and
      // the signal is sent after more than 40 further frames.
      await until('frames', () => {
        takeAPiece();
        return frames.length > framesBefore + 40;
      });
      supervisor.tick();
      // Without a process number, NaN makes process.kill throw, where 0 would signal the test's
      // own process group.
      process.kill(encoders.at(-1)?.processId ?? Number.NaN, signal);
      await until('another encoder', () => {
        takeAPiece();
        // A frozen one is found out by the ticks; a killed one says so itself.
        if (signal === 'SIGSTOP') supervisor.tick();
        // Round 1 begins with one encoder and ends when there are two. After round 3 there are
        // four, hence the three restarts expected below.
        return encoders.length > encoder;
      });
    }
    await supervisor.stop(2000);

    // The numbers must run 0, 1, 2 and on, so a frame lost, repeated or out of order at a change
    // of encoder shows here.
    expect(frames.map((frame) => frame.number)).toEqual(frames.map((_, place) => place));
    expect(frames.length).toBe(Math.ceil(samplesTaken / SAMPLES_IN_A_FRAME));
    expect(supervisor.counts()).toMatchObject({ encoderRestarts: 3, samplesLostAtTheStop: 0 });
    // The limit is 600. With 1024 samples to a frame, one missing frame shifts the wave by 21.27
    // periods, and the 0.27 left over gives errors of up to about 4500.
    expect(largestError(decoded(frames), samplesTaken)).toBeLessThan(PEAK * 0.2);
  },
);

function decoded(frames: readonly SoundFrame[]): Int16Array {
  const stream = Buffer.concat(frames.flatMap(({ sound }) => [adtsHeaderFor(sound.length), sound]));
  const options = ['-loglevel', 'error', '-f', 'aac', '-i', 'pipe:0', '-f', 's16le', 'pipe:1'];
  const samples = execFileSync(FFMPEG, options, { input: stream, maxBuffer: 2 ** 27 });
  // Copying first gives a buffer that begins at the first sample; the Buffer itself may be a view
  // into a larger one.
  return new Int16Array(new Uint8Array(samples).buffer);
}

/** Leaving out a few frames at each end, where the encoder meets the sound's sudden edge. */
function largestError(samples: Int16Array, samplesTaken: number): number {
  const edge = 4 * SAMPLES_IN_A_FRAME;
  let largest = 0;
  for (let at = edge; at < samplesTaken - edge; at += 1) {
    // Decoded sound that ends too early gives Infinity here, so it fails the limit and is not
    // passed over.
    largest = Math.max(largest, Math.abs((samples[at] ?? Infinity) - sineAt(at)));
  }
  return largest;
}
