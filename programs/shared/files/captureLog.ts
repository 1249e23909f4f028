/**
 * The one log of the capture process and the finishing process, a line an event. Both write
 * capture.log at once without a lock: each line is one write to the file's end, and before every
 * write each process looks at what is at the path now, so that a rotation by either is followed by
 * both. A line is in the file before `line` returns, so a kill right after it loses nothing.
 */
import {
  closeSync,
  fstatSync,
  openSync,
  renameSync,
  statSync,
  writeSync,
  type BigIntStats,
} from 'node:fs';
import { dirname, join } from 'node:path';
import { codeOf, messageOf } from '../errors.ts';

export const LOG_FILE_NAME = 'capture.log';
/** The log as it stood when it was last rotated: never more than these two files are kept. */
export const PREVIOUS_LOG_FILE_NAME = 'capture.previous.log';
export const LARGEST_LOG_BYTES = 1_048_576;

export type CaptureLogWriter = {
  /** Never throws. The caller sees to it that the text is one line and holds no secret. */
  line(text: string): void;
  close(): Promise<void>;
};

/** Bigints, as Windows' file indexes don't fit into ordinary numbers. */
type FileNow = Pick<BigIntStats, 'dev' | 'ino' | 'size'>;

export type LogFileSystem = {
  openForAppending(path: string): number;
  /** One write to the file's end. Gives how many bytes went in: a full disk takes a part. */
  write(descriptor: number, bytes: Uint8Array): number;
  close(descriptor: number): void;
  fileAt(path: string): FileNow;
  fileOf(descriptor: number): FileNow;
  rename(from: string, to: string): void;
};

export const realFileSystem: LogFileSystem = {
  openForAppending: (path) => openSync(path, 'a'),
  write: (descriptor, bytes) => writeSync(descriptor, bytes),
  close: closeSync,
  fileAt: (path) => statSync(path, { bigint: true }),
  fileOf: (descriptor) => fstatSync(descriptor, { bigint: true }),
  rename: renameSync,
};

/** `tell` gets every line, written or not. Without a path, nothing is written. */
export function createCaptureLog(
  path: string | null,
  tell: (line: string) => void,
  timeNow: () => Date = () => new Date(),
  fileSystem: LogFileSystem = realFileSystem,
): CaptureLogWriter {
  let descriptor: number | null = null;
  let failureTold = false;
  let lineWasCutShort = false;
  let closed = false;

  function stamped(text: string): string {
    return `${timeNow().toISOString()} ${text}`;
  }

  function fileAt(path: string): FileNow | null {
    try {
      return fileSystem.fileAt(path);
    } catch {
      return null;
    }
  }

  function letGo(): void {
    if (descriptor === null) return;
    const held = descriptor;
    descriptor = null;
    fileSystem.close(held);
  }

  function letGoWhateverHappens(): void {
    try {
      letGo();
    } catch {
      // Every line written is in the file already.
    }
  }

  /** Does something with the file. Of several failures in a row only the first is told. */
  function attempt(path: string, work: () => void): void {
    try {
      work();
    } catch (error) {
      letGoWhateverHappens();
      if (failureTold) return;
      failureTold = true;
      tell(stamped(`the log cannot be written to ${path}: ${messageOf(error)}`));
    }
  }

  /**
   * Renames the log, unless the other process has just done so: renaming the new file too would
   * overwrite the capture.previous.log that it made. If the file is gone by now, that is no
   * trouble.
   *
   * False when the log could not be renamed. Windows replaces no file that is open, and the other
   * process still has the previous log open until it writes its next line.
   */
  function rotate(path: string, measured: FileNow): boolean {
    if (!isTheSameFile(measured, fileAt(path))) return true;
    try {
      fileSystem.rename(path, join(dirname(path), PREVIOUS_LOG_FILE_NAME));
      return true;
    } catch (error) {
      return codeOf(error) === 'ENOENT';
    }
  }

  function descriptorToWriteTo(path: string): number {
    let file = fileAt(path);
    // A log that can't be rotated yet grows on, so that no line is lost.
    if (file !== null && file.size > LARGEST_LOG_BYTES && rotate(path, file)) file = null;
    if (descriptor !== null && !isTheSameFile(fileSystem.fileOf(descriptor), file)) letGo();
    descriptor ??= fileSystem.openForAppending(path);
    return descriptor;
  }

  function write(path: string, line: string): void {
    const to = descriptorToWriteTo(path);
    const bytes = Buffer.from(`${lineWasCutShort ? '\n' : ''}${line}\n`);
    const written = fileSystem.write(to, bytes);
    if (written > 0) lineWasCutShort = written < bytes.length;
    if (written < bytes.length) throw new Error('there was no room for the whole line');
    failureTold = false;
  }

  if (path !== null) attempt(path, () => (descriptor = fileSystem.openForAppending(path)));
  return {
    line(text) {
      const line = stamped(text);
      if (path !== null && !closed) attempt(path, () => write(path, line));
      tell(line);
    },
    close() {
      closed = true;
      letGoWhateverHappens();
      return Promise.resolve();
    },
  };
}

function isTheSameFile(one: FileNow, other: FileNow | null): boolean {
  return other !== null && one.ino === other.ino && one.dev === other.dev;
}
