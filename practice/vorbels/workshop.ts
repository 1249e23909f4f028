import type { Span } from '../council/store.ts';

/** Where the real work on recordings is done, each found by its council and its name in the archive. */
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
  /** Puts it into the archive beside the recording. */
  makeTheWaveform(council: string, file: string): Promise<void>;
  /** What a sentence takes of a version's time. */
  readonly sentenceMilliseconds: number;
};
