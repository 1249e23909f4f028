/**
 * The file running.json lists the capture processes and the programs that run, so that the next
 * capture process can end what a crash left behind (an ffmpeg that still holds the microphone,
 * say).
 */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { codeOf, messageOf } from '../../shared/errors.ts';
import { writeWhole } from '../../shared/files/writeWhole.ts';
import type { RunningProgram } from '../../shared/processes/runningProgram.ts';
import { isARecord, recordFromJson } from '../../../tools/records.ts';

const RUNNING_FILE_NAME = 'running.json';
const VERSION = 2;

export type NotedProgram = {
  pid: number;
  path: string;
  /** By the calendar clock. */
  startedAtClock: number;
};

export type NotedCapture = NotedProgram & {
  /** A recording's notes name by this id the capture process that began a part. */
  id: string;
  /** The id of the recording that it holds, or null. */
  recording: string | null;
};

export type RunningNotes = {
  /** The process that wrote the file, then those that it found still running as it started. */
  captures: NotedCapture[];
  programs: NotedProgram[];
};

export type RunningFile = {
  /** Notes the program until it has exited. */
  programStarted(program: RunningProgram, programPath: string): void;
  /** Notes which recording this process now makes. */
  noteTheRecording(recording: string | null): void;
  /** Done once every write asked for so far is over. */
  written(): Promise<void>;
};

export function createRunningFile(
  runFolder: string,
  own: NotedCapture,
  clockMilliseconds: () => number,
  log: (line: string) => void,
  stillRunning: readonly NotedCapture[],
): RunningFile {
  let { recording } = own;
  let programs: NotedProgram[] = [];
  let writing = Promise.resolve();
  let failureTold = false;

  function write(): void {
    const captures = [{ ...own, recording }, ...stillRunning];
    const text = JSON.stringify({ version: VERSION, captures, programs });
    writing = writing
      .then(() => writeWhole(join(runFolder, RUNNING_FILE_NAME), text))
      .catch((error: unknown) => {
        if (failureTold) return;
        failureTold = true;
        log(
          `what this capture process runs could not be noted in running.json: ${messageOf(error)}`,
        );
      });
  }

  async function forgetOnceExited(program: RunningProgram): Promise<void> {
    await program.exited;
    programs = programs.filter(({ pid }) => pid !== program.processId);
    write();
  }

  write();
  return {
    programStarted(program, programPath) {
      // The test tone is made inside this process.
      if (program.processId === null) return;
      programs.push({
        pid: program.processId,
        path: programPath,
        startedAtClock: clockMilliseconds(),
      });
      write();
      void forgetOnceExited(program);
    },
    noteTheRecording(now) {
      if (now === recording) return;
      recording = now;
      write();
    },
    written: () => writing,
  };
}

/**
 * Gives null when there is no whole file of this version. `what` says in the log what follows from
 * that.
 */
export async function readRunningFile(
  runFolder: string,
  log: (line: string) => void,
  what: string,
): Promise<RunningNotes | null> {
  let text: string;
  try {
    text = await readFile(join(runFolder, RUNNING_FILE_NAME), 'utf8');
  } catch (error) {
    if (codeOf(error) !== 'ENOENT') {
      log(`what the last capture process ran could not be read: ${messageOf(error)}`);
    }
    return null;
  }
  const notes = runningNotesFrom(text);
  if (notes === null) {
    log(`what the last capture process ran could not be read from running.json: ${what}`);
  }
  return notes;
}

/** One bad entry makes the whole file untrusted, as what it names is ended by force. */
function runningNotesFrom(text: string): RunningNotes | null {
  const record = recordFromJson(text);
  if (record?.['version'] !== VERSION) return null;
  const captures = everyOne(record['captures'], captureFrom);
  const programs = everyOne(record['programs'], programFrom);
  if (captures === null || captures.length === 0 || programs === null) return null;
  return { captures, programs };
}

function everyOne<Item>(list: unknown, read: (value: unknown) => Item | null): Item[] | null {
  if (!Array.isArray(list)) return null;
  const items = list.map(read);
  return items.every((item) => item !== null) ? items : null;
}

function programFrom(value: unknown): NotedProgram | null {
  if (!isARecord(value)) return null;
  const { pid, path, startedAtClock } = value;
  if (typeof pid !== 'number' || !Number.isSafeInteger(pid) || pid < 1) return null;
  if (typeof path !== 'string' || typeof startedAtClock !== 'number') return null;
  return { pid, path, startedAtClock };
}

function captureFrom(value: unknown): NotedCapture | null {
  const program = programFrom(value);
  if (program === null || !isARecord(value)) return null;
  const { id, recording } = value;
  if (typeof id !== 'string') return null;
  if (recording !== null && typeof recording !== 'string') return null;
  return { ...program, id, recording };
}
