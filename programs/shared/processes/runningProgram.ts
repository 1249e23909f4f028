/** Starts a child program (ffmpeg), hears everything it says, waits for its end, and ends it. */
import { spawn, type ChildProcess } from 'node:child_process';
import { Readable, Writable } from 'node:stream';
import { realTimers, settledWithin, type Timers } from '../../../tools/timers.ts';
import { messageOf } from '../errors.ts';

export type ProgramExit = {
  readonly code: number | null;
  readonly signal: string | null;
  /** The system's message, only for a program that never ran. */
  readonly couldNotStart?: string;
};

export type RunningProgram = {
  /** A copy of the last lines that it wrote to its error stream, oldest first. */
  linesSaid(): string[];
  /** Null when it could not be started, and for a sound made inside this process. */
  readonly processId: number | null;
  readonly standardInput: Writable | null;
  /**
   * The program is given its samples in whole pieces of this size, so that it wakes less often.
   * Left out, pieces have any size.
   */
  readonly samplesInAPiece?: number;
  readonly standardOutput: Readable;
  end(): void;
  /** Settled only once every byte that the program wrote has been handed to whoever reads it. */
  readonly exited: Promise<ProgramExit>;
};

/**
 * Enough that the line which says why ffmpeg could not open its input is still among them at its
 * end.
 */
export const LINES_SAID_KEPT = 40;
/**
 * A program that never ends its line must not fill the memory: past this length, the line is cut.
 */
const LONGEST_LINE_CHARACTERS = 8192;
const COUNTED_AT_A_TIME_MILLISECONDS = 1000;

export function startProgram(
  programPath: string,
  programArguments: readonly string[],
  takesInput: boolean,
  errorLine: (line: string) => void,
): RunningProgram {
  let child: ChildProcess;
  try {
    child = spawn(programPath, programArguments, {
      windowsHide: true,
      stdio: [takesInput ? 'pipe' : 'ignore', 'pipe', 'pipe'],
    });
  } catch (error) {
    // Only a few reasons come as the child's error. Others, such as a virus scanner that holds the
    // program, are thrown.
    return neverStarted(takesInput, messageOf(error));
  }
  // These listeners are set before anything can throw: an error of the child that nobody hears
  // would end this process.
  const exited = new Promise<ProgramExit>((resolve) => {
    child.on('error', (error) => {
      // A signal that could not be sent comes here too, and then the program is still running.
      if (child.pid === undefined) {
        resolve({ code: null, signal: null, couldNotStart: error.message });
      }
    });
    child.on('close', (code, signal) => resolve({ code, signal }));
  });
  // A write to a program just killed fails by an event (EPIPE) besides its callback.
  child.stdin?.on('error', () => {});
  if (!child.stdout || !child.stderr) {
    throw new Error(`${programPath} was started without its output streams`);
  }
  const linesSaid: string[] = [];
  // The error stream is always read: a program whose pipe is full stops and waits.
  readLines(child.stderr, (line) => {
    linesSaid.push(line);
    if (linesSaid.length > LINES_SAID_KEPT) linesSaid.shift();
    errorLine(line);
  });
  return {
    linesSaid: () => [...linesSaid],
    processId: child.pid ?? null,
    standardInput: child.stdin,
    standardOutput: child.stdout,
    end() {
      // SIGTERM is ignored by an ffmpeg blocked on a pipe; and without a process number a signal
      // would go to this process's own group.
      if (child.pid !== undefined) child.kill('SIGKILL');
    },
    exited,
  };
}

/** Takes and gives nothing, like a child that could not be started. */
function neverStarted(takesInput: boolean, couldNotStart: string): RunningProgram {
  return {
    linesSaid: () => [],
    processId: null,
    standardInput: takesInput ? new Writable().destroy() : null,
    standardOutput: Readable.from([]),
    end() {},
    exited: Promise.resolve({ code: null, signal: null, couldNotStart }),
  };
}

export function describeExit(exit: ProgramExit): string {
  if (exit.couldNotStart !== undefined) return `it could not be started (${exit.couldNotStart})`;
  return exit.signal === null ? `exit code ${exit.code}` : `signal ${exit.signal}`;
}

/**
 * The exit, or null when it has not come within the time. The program is left running then. The time
 * is counted in short pieces, as a timer also counts a sleep of the computer, in which no program runs.
 */
export async function exitWithin(
  exited: Promise<ProgramExit>,
  milliseconds: number,
  timers: Timers = realTimers,
): Promise<ProgramExit | null> {
  for (let left = milliseconds; left > 0; left -= COUNTED_AT_A_TIME_MILLISECONDS) {
    const piece = Math.min(left, COUNTED_AT_A_TIME_MILLISECONDS);
    if (await settledWithin(timers, piece, exited)) return exited;
  }
  return null;
}

function readLines(stream: Readable, line: (text: string) => void): void {
  let begun = '';
  stream.setEncoding('utf8');
  stream.on('data', (text: string) => {
    const lines = (begun + text).split(/\r?\n|\r/);
    begun = lines.pop() ?? '';
    for (const whole of lines) if (whole !== '') line(whole);
    if (begun.length > LONGEST_LINE_CHARACTERS) {
      line(begun);
      begun = '';
    }
  });
  stream.on('end', () => {
    if (begun !== '') line(begun);
  });
  // A broken pipe ends the program, and that is told by its exit.
  stream.on('error', () => {});
}
