/**
 * The samples that no frame covers yet, kept so that another encoder can be given them again; and
 * before them, a few that the last frames covered.
 *
 * An encoder takes sound that begins at full height for a sudden noise, and its first frames then
 * don't fit those of the encoder before: a click. So the next encoder begins a little earlier, on
 * sound that is framed already, and the frames that it makes of that are dropped.
 */
import {
  BYTES_IN_A_SAMPLE,
  SAMPLES_IN_A_FRAME,
  type FrameOrigin,
} from '../../../shared/sound/soundFormat.ts';

export type SamplesKept = {
  add(samples: Uint8Array, from: FrameOrigin): void;
  /**
   * The samples that the encoder has not been given, joined, in whole pieces of this many. Null
   * when there are none.
   */
  takeNotYetGiven(samplesInAPiece: number): Uint8Array | null;
  /** How many frames of sound that was framed before the next encoder is given first. */
  leadInFrames(): number;
  /**
   * Counts the samples that a new frame covers as framed, and gives where they came from. Null when
   * it covers none of ours.
   */
  frameCame(encoderInputIsClosed: boolean): FrameOrigin | null;
  /** Called for a new encoder, which is given everything. Gives how many samples are given again. */
  forgetWhatWasGiven(): number;
  /** Gives how many samples were dropped. */
  letTheOldestGo(samplesThatMayStay: number): number;
  samplesNotYetGiven(): number;
  samplesNotYetFramed(): number;
};

type Run = { readonly samples: Uint8Array; readonly from: FrameOrigin };

/** With fewer, the change of encoder can be heard; more change nothing. */
const LEAD_IN_SAMPLES = 2 * SAMPLES_IN_A_FRAME;

/** A frame made of samples from several takes the first of these that is among them. */
const ORIGINS_IN_ORDER = ['room', 'filler', 'silence'] as const;

export function createSamplesKept(): SamplesKept {
  const runs: Run[] = [];
  let samplesHeld = 0;
  /** Both are counted from the oldest sample held. */
  let samplesFramed = 0;
  let samplesGiven = 0;

  function runsFrom(firstSample: number, samples = Infinity): Run[] {
    const found: Run[] = [];
    let begin = firstSample * BYTES_IN_A_SAMPLE;
    let end = begin + samples * BYTES_IN_A_SAMPLE;
    for (const run of runs) {
      if (end <= 0) break;
      if (begin < run.samples.length) {
        found.push({ ...run, samples: run.samples.subarray(Math.max(begin, 0), end) });
      }
      begin -= run.samples.length;
      end -= run.samples.length;
    }
    return found;
  }

  function removeTheOldest(samples: number): void {
    if (samples <= 0) return;
    let bytesLeft = samples * BYTES_IN_A_SAMPLE;
    for (let oldest = runs[0]; oldest !== undefined && bytesLeft > 0; oldest = runs[0]) {
      runs.shift();
      const rest = oldest.samples.subarray(bytesLeft);
      if (rest.length > 0) runs.unshift({ ...oldest, samples: rest });
      bytesLeft -= oldest.samples.length;
    }
    samplesHeld -= samples;
    samplesFramed = Math.max(samplesFramed - samples, 0);
    samplesGiven = Math.max(samplesGiven - samples, 0);
  }

  const samplesNotYetFramed = () => samplesHeld - samplesFramed;

  return {
    add(samples, from) {
      if (samples.length === 0) return;
      runs.push({ samples, from });
      samplesHeld += samples.length / BYTES_IN_A_SAMPLE;
    },
    takeNotYetGiven(samplesInAPiece) {
      const waiting = samplesHeld - samplesGiven;
      const samples = waiting - (waiting % samplesInAPiece);
      if (samples === 0) return null;
      const notYetGiven = runsFrom(samplesGiven, samples).map((run) => run.samples);
      samplesGiven += samples;
      return notYetGiven.length === 1 ? (notYetGiven[0] ?? null) : Buffer.concat(notYetGiven);
    },
    leadInFrames: () => samplesFramed / SAMPLES_IN_A_FRAME,
    frameCame(encoderInputIsClosed) {
      const samples = Math.min(samplesGiven - samplesFramed, SAMPLES_IN_A_FRAME);
      // Only the last frame may be short: the encoder fills it out with silence.
      if (samples <= 0 || (samples < SAMPLES_IN_A_FRAME && !encoderInputIsClosed)) return null;
      const origins = runsFrom(samplesFramed, samples).map((run) => run.from);
      samplesFramed += samples;
      removeTheOldest(samplesFramed - LEAD_IN_SAMPLES);
      return ORIGINS_IN_ORDER.find((origin) => origins.includes(origin)) ?? null;
    },
    forgetWhatWasGiven() {
      const unframed = Math.max(samplesGiven - samplesFramed, 0);
      samplesGiven = 0;
      return unframed;
    },
    letTheOldestGo(samplesThatMayStay) {
      const samples = Math.max(samplesNotYetFramed() - samplesThatMayStay, 0);
      // The lead-in goes too, as it no longer leads up to what is left.
      if (samples > 0) removeTheOldest(samplesFramed + samples);
      return samples;
    },
    samplesNotYetGiven: () => samplesHeld - Math.max(samplesGiven, samplesFramed),
    samplesNotYetFramed,
  };
}
