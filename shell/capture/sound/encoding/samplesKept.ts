/** The samples that no frame covers yet: kept so that another encoder can be given them again. */
import {
  BYTES_IN_A_SAMPLE,
  SAMPLES_IN_A_FRAME,
  type FrameOrigin,
} from '../../../shared/sound/soundFormat.ts';

export type SamplesKept = {
  add(samples: Uint8Array, from: FrameOrigin): void;
  /** In one piece, or null when the encoder in use has been given everything. */
  takeAllNotYetGiven(): Uint8Array | null;
  /** Removes the samples that the encoder's next frame holds. Null when it holds none of ours. */
  frameCame(encoderInputIsClosed: boolean): FrameOrigin | null;
  /** The next encoder is given everything. Gives how many samples will be given again. */
  forgetWhatWasGiven(): number;
  /** Gives how many samples went. */
  letTheOldestGo(samplesThatMayStay: number): number;
  samplesNotYetGiven(): number;
  samplesNotYetFramed(): number;
};

type Run = { samples: Uint8Array; from: FrameOrigin };

/** A frame made of several is the first of these among them. */
const ORIGINS_IN_ORDER = ['room', 'filler', 'silence'] as const;

export function createSamplesKept(): SamplesKept {
  const runs: Run[] = [];
  let samplesHeld = 0;
  /** How many of them, from the oldest on, the encoder in use has been given. */
  let samplesGiven = 0;

  function removeTheOldest(samples: number): Set<FrameOrigin> {
    const origins = new Set<FrameOrigin>();
    let bytesLeft = samples * BYTES_IN_A_SAMPLE;
    while (bytesLeft > 0) {
      const oldest = runs[0];
      if (oldest === undefined) throw new Error('more samples were removed than are held');
      origins.add(oldest.from);
      if (oldest.samples.length > bytesLeft) {
        oldest.samples = oldest.samples.subarray(bytesLeft);
        break;
      }
      bytesLeft -= oldest.samples.length;
      runs.shift();
    }
    samplesHeld -= samples;
    return origins;
  }

  return {
    add(samples, from) {
      if (samples.length === 0) return;
      runs.push({ samples, from });
      samplesHeld += samples.length / BYTES_IN_A_SAMPLE;
    },
    takeAllNotYetGiven() {
      if (samplesGiven === samplesHeld) return null;
      const pieces: Uint8Array[] = [];
      let bytesToPass = samplesGiven * BYTES_IN_A_SAMPLE;
      for (const { samples } of runs) {
        if (samples.length > bytesToPass) pieces.push(samples.subarray(bytesToPass));
        bytesToPass = Math.max(bytesToPass - samples.length, 0);
      }
      samplesGiven = samplesHeld;
      return pieces.length === 1 ? (pieces[0] ?? null) : Buffer.concat(pieces);
    },
    frameCame(encoderInputIsClosed) {
      const samples = Math.min(samplesGiven, SAMPLES_IN_A_FRAME);
      // Only the last frame may be short: the encoder fills it out with silence.
      if (samples === 0 || (samples < SAMPLES_IN_A_FRAME && !encoderInputIsClosed)) return null;
      const origins = removeTheOldest(samples);
      samplesGiven -= samples;
      return ORIGINS_IN_ORDER.find((origin) => origins.has(origin)) ?? null;
    },
    forgetWhatWasGiven() {
      const samples = samplesGiven;
      samplesGiven = 0;
      return samples;
    },
    letTheOldestGo(samplesThatMayStay) {
      const samples = Math.max(samplesHeld - samplesThatMayStay, 0);
      removeTheOldest(samples);
      samplesGiven = Math.max(samplesGiven - samples, 0);
      return samples;
    },
    samplesNotYetGiven: () => samplesHeld - samplesGiven,
    samplesNotYetFramed: () => samplesHeld,
  };
}
