import type { Span } from '../council/store.ts';

/**
 * Does the real work on recordings, which it finds by their council and their name in the archive.
 */
export type Workshop = {
  /** Puts the pieces of the original into the archive as a recording of its own. */
  cut(
    council: string,
    original: string,
    pieces: readonly { from: number; to: number; sentenceAfter: boolean }[],
    made: string,
  ): Promise<void>;
  pausesOf(council: string, file: string): Promise<Span[]>;
  keyFramesOf(council: string, file: string): Promise<number[]>;
  /** Puts the waveform into the archive, beside the recording. */
  makeTheWaveform(council: string, file: string): Promise<void>;
  /** How long a spoken sentence is in a version. */
  readonly sentenceMilliseconds: number;
};
