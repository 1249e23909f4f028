/**
 * Leaves a line on the disk for each of the computer's power events, and only then tells the
 * capture process. All of it is synchronous, though it holds the main process up: a quit follows a
 * Mac's shut down at once, and Windows ends the app as soon as the session is over.
 */
import * as fs from 'node:fs';
import { join } from 'node:path';
import { codeOf, messageOf } from '../../shared/errors.ts';
import type { PowerEvent } from '../../../protocol/captureProtocol.ts';
import { POWER_EVENTS_FILE_NAME, linesFrom } from '../../shared/files/powerEventsFile.ts';

export type PowerWatch = {
  /** Never fails: nothing may stand in the way of the computer going down. */
  happened(event: PowerEvent): void;
};

export type PowerWatchParts = {
  readonly runFolder: string;
  /** The number is that of the event's line. */
  readonly tellTheCapture: (event: PowerEvent, atClock: number, number: number) => void;
  readonly log: (line: string) => void;
  readonly fileSystem?: PowerWatchFileSystem;
  /** The calendar clock. */
  readonly clockMilliseconds?: () => number;
};

export type PowerWatchFileSystem = Pick<
  typeof fs,
  'readFileSync' | 'openSync' | 'writeFileSync' | 'fsyncSync' | 'closeSync'
>;

export function createPowerWatch({
  runFolder,
  tellTheCapture,
  log,
  fileSystem = fs,
  clockMilliseconds = Date.now,
}: PowerWatchParts): PowerWatch {
  const path = join(runFolder, POWER_EVENTS_FILE_NAME);
  /**
   * The last number given, even if its line could not be written: the capture may have taken it in.
   */
  let lastNumberGiven = 0;

  /** Null when it cannot be read. */
  function linesSoFar(): string | null {
    try {
      return fileSystem.readFileSync(path, 'utf8');
    } catch (error) {
      if (codeOf(error) === 'ENOENT') return '';
      log(
        `the file of the computer's power events could not be read, so this line is left without a number: ${messageOf(error)}`,
      );
      return null;
    }
  }

  function leaveALine(event: PowerEvent, atClock: number): number {
    const before = linesSoFar();
    const numbers = linesFrom(before ?? '').map((line) => line?.number ?? 0);
    const number = numbers.reduce((one, other) => Math.max(one, other), lastNumberGiven) + 1;
    lastNumberGiven = number;
    const line = before === null ? { what: event, atClock } : { number, what: event, atClock };
    // A line cut short by a power cut stays a line of its own, and takes no other with it.
    const isCutShort = before !== null && before !== '' && !before.endsWith('\n');
    append(event, `${isCutShort ? '\n' : ''}${JSON.stringify(line)}\n`);
    return number;
  }

  function append(event: PowerEvent, text: string): void {
    let file: number | null = null;
    try {
      file = fileSystem.openSync(path, 'a');
      fileSystem.writeFileSync(file, text);
      fileSystem.fsyncSync(file);
    } catch (error) {
      log(`the computer's ${event} could not be noted in ${path}: ${messageOf(error)}`);
    }
    if (file === null) return;
    try {
      fileSystem.closeSync(file);
    } catch (error) {
      log(`the file of the computer's power events could not be closed: ${messageOf(error)}`);
    }
  }

  return {
    happened(event) {
      const atClock = clockMilliseconds();
      tellTheCapture(event, atClock, leaveALine(event, atClock));
    },
  };
}

/** The system's own events, as the desktop's runtime tells them. */
export type PowerMonitor = {
  on(event: 'suspend' | 'resume' | 'shutdown', listener: () => void): unknown;
};

/** Only a Mac tells of a shut down here. Its log out and its restart come as the same event. */
export function followThePower(monitor: PowerMonitor, watch: PowerWatch): void {
  for (const event of ['suspend', 'resume', 'shutdown'] as const) {
    monitor.on(event, () => watch.happened(event));
  }
}

export type WindowOfASession = {
  on(event: 'query-session-end' | 'session-end', listener: () => void): unknown;
};

/** Windows asks each window whether the session may end, and another program may yet refuse it. */
export function followTheSessionEnding(window: WindowOfASession, watch: PowerWatch): void {
  window.on('query-session-end', () => watch.happened('sessionEnding'));
  window.on('session-end', () => watch.happened('shutdown'));
}
