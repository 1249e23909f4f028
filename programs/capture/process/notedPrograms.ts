/** The sound path's programs, each noted in running.json while it runs. */
import type { RunningProgram } from '../../shared/processes/runningProgram.ts';
import type { RunningFile } from '../../recordings/running/runningFile.ts';
import type { Programs } from '../sound/programs.ts';

export function notedPrograms(
  programs: Programs,
  programPath: string,
  running: Pick<RunningFile, 'programStarted'>,
): Programs {
  function noted(program: RunningProgram): RunningProgram {
    running.programStarted(program, programPath);
    return program;
  }
  return {
    startReader: (source) => noted(programs.startReader(source)),
    startEncoder: () => noted(programs.startEncoder()),
  };
}
