/**
 * Keeps one encoder running for the whole broadcast and numbers its frames. An encoder that fails
 * is replaced, and the next is given every sample that had not become a frame.
 */
import type { SoundFrame } from '../../../shared/sound/soundFormat.ts';

export type EncoderEvents = {
  frame(frame: SoundFrame): void;
  log(line: string): void;
};

/** Counts of samples but where the name says otherwise. */
export type EncoderCounts = {
  /** A sample given again to a later encoder counts again. */
  samplesGivenToEncoders: number;
  samplesGivenAgain: number;
  /** Those that the running encoder has not taken yet. */
  samplesWaiting: number;
  /** Never framed, as more than a minute of them waited. */
  samplesLetGo: number;
  samplesLostAtTheStop: number;
  bytesSkipped: number;
  framesOfAnotherFormat: number;
  encoderRestarts: number;
};

export type EncoderSupervisor = {
  start(): void;
  /** Whole samples, whose bytes nobody changes from then on. */
  take(samples: Uint8Array, from: SoundFrame['from']): void;
  /** Once a second. */
  tick(): void;
  /** Done once no further frame can come; the last frames come before. */
  stop(waitMilliseconds: number): Promise<void>;
  counts(): EncoderCounts;
};
