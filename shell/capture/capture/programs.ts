/** The two programs that a broadcast's sound path runs. */
import type { RunningProgram } from '../../shared/programs/runningProgram.ts';
import type { SoundSource } from '../sound/soundSource.ts';

/** Either start may throw. */
export type Programs = {
  startReader(source: SoundSource): RunningProgram;
  startEncoder(): RunningProgram;
};
