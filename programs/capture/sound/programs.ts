/**
 * The two programs of a broadcast's sound path, the reader and the encoder. Both are ffmpeg, but
 * for the test tone.
 */
import type { RunningProgram } from '../../shared/processes/runningProgram.ts';
import { startEncoder } from '../../shared/sound/encoder.ts';
import { hasInputs } from '../inputs/inputNames.ts';
import type { SoundInput } from '../inputs/soundInputs.ts';
import { readerArgumentsFor, startReader } from './reading/reader.ts';
import { startToneSource } from './reading/toneSource.ts';
import type { SoundSource } from './soundSource.ts';

/** Either start may throw. */
export type Programs = {
  startReader(source: SoundSource): RunningProgram;
  startEncoder(): RunningProgram;
};

export function realPrograms(
  ffmpegPath: string,
  platform: string,
  log: (line: string) => void,
  newestListing: () => readonly SoundInput[] | null = () => null,
  readerLog: (line: string) => void = log,
): Programs {
  return {
    startReader(source) {
      if (source.kind === 'testTone') return startToneSource();
      if (!hasInputs(platform)) {
        throw new Error(
          `a sound input can be read only on a Mac or on Windows, and this is ${platform}: ` +
            'use the test tone',
        );
      }
      // Worked out at every start, as the inputs may have changed since the last one.
      const readerArguments = readerArgumentsFor(platform, source.name, newestListing());
      readerLog(`the reader is ffmpeg with the arguments ${JSON.stringify(readerArguments)}`);
      return startReader(ffmpegPath, readerArguments, (line) =>
        readerLog(`the reader says: ${line}`),
      );
    },
    startEncoder: () => startEncoder(ffmpegPath, (line) => log(`the encoder says: ${line}`)),
  };
}
