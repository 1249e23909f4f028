/** Reads what the system says of a process number, and ends the process that has it. */
import { readFile, readlink } from 'node:fs/promises';
import { codeOf } from '../../shared/errors.ts';

export type ProgramNow = {
  /** Its executable's real path. */
  path: string;
  /** By the calendar clock, in milliseconds. */
  startedAtClock: number;
};

export type ProgramReader = {
  /** "cannotTell": the number is in use, but the system doesn't say by what. */
  programWith(pid: number): Promise<ProgramNow | 'cannotTell' | 'notRunning'>;
  /** Whether the signal was sent. */
  end(pid: number): boolean;
};

const LINUX_TICKS_IN_A_SECOND = 100;
/** The start's place, counted from 0, among the fields after the program's name. */
const LINUX_START_FIELD_AFTER_THE_NAME = 19;

/** A process that has ended keeps its number until its parent asks how, which can take a while. */
const HAS_ENDED = /\) Z [^)]*$/;

/** Only Linux says enough of a process to tell whether it is the one that was noted. */
export function programReaderFor(platform: string): ProgramReader {
  return {
    programWith: platform === 'linux' ? linuxProgramWith : async (pid) => whetherInUse(pid),
    end(pid) {
      try {
        return process.kill(pid, 'SIGKILL');
      } catch {
        return false;
      }
    },
  };
}

/** Another user's process cannot be signalled, but its number is in use all the same. */
export function isInUse(pid: number): boolean {
  try {
    return process.kill(pid, 0);
  } catch (error) {
    return codeOf(error) !== 'ESRCH';
  }
}

function whetherInUse(pid: number): 'cannotTell' | 'notRunning' {
  return isInUse(pid) ? 'cannotTell' : 'notRunning';
}

async function linuxProgramWith(pid: number): Promise<ProgramNow | 'cannotTell' | 'notRunning'> {
  try {
    const stat = await readFile(`/proc/${pid}/stat`, 'utf8');
    if (HAS_ENDED.test(stat)) return 'notRunning';
    const path = await readlink(`/proc/${pid}/exe`);
    const startedAtClock = linuxStart(stat, await readFile('/proc/stat', 'utf8'));
    return startedAtClock === null ? 'cannotTell' : { path, startedAtClock };
  } catch (error) {
    const isGone = codeOf(error) === 'ENOENT' || codeOf(error) === 'ESRCH';
    return isGone ? whetherInUse(pid) : 'cannotTell';
  }
}

/** Reads the start from the process's and the system's stat texts; null when they don't say it. */
export function linuxStart(processStat: string, systemStat: string): number | null {
  const bootedAtSeconds = /^btime (\d+)$/m.exec(systemStat)?.[1];
  // The name stands in brackets, and may itself hold blanks and brackets.
  const fields = processStat.slice(processStat.lastIndexOf(')') + 2).split(' ');
  const start = fields[LINUX_START_FIELD_AFTER_THE_NAME];
  if (bootedAtSeconds === undefined || start === undefined || !/^\d+$/.test(start)) return null;
  return (Number(bootedAtSeconds) + Number(start) / LINUX_TICKS_IN_A_SECOND) * 1000;
}
