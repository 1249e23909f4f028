/**
 * A child process that the application can't do without: started again whenever it ends, and asked
 * by calls, each of which waits for its answer for a limited time. Nothing here ends a process: one
 * that is slow to answer may still be recording.
 */
import { isARecord } from '../../../tools/records.ts';
import { messageOf } from '../../shared/errors.ts';
import type { Timers } from '../../../tools/timers.ts';
import type { ChildProcess } from '../runtime/desktopRuntime.ts';

/** What goes over the line to a child process, either way. */
type OverTheLine = {
  heard: { kind: string };
  told: object;
  call: { call: string };
  answer: object;
};

/** The messages that have nothing to do with the supervision itself. */
export type OtherMessage<Heard> = Exclude<Heard, { kind: 'ready' | 'log' | 'answer' }>;

export type SupervisedChildParts<Line extends OverTheLine> = {
  /** The word before "process" in the log, such as "capture". */
  readonly name: string;
  /** Starting may throw. */
  readonly startTheProcess: () => ChildProcess;
  /** What a ready process says of its ffmpeg, for the log. */
  readonly ffmpegInWords: (ffmpeg: string) => string;
  /** Called before any call can reach the process. */
  readonly becameReady: () => void;
  readonly heard: (message: OtherMessage<Line['heard']>) => void;
  /** Ends the log line about the process's end, as in ", while live". */
  readonly whatItWasDoing?: () => string;
  /**
   * Called with how it ended, once every waiting call is answered, and before another process is
   * started.
   */
  readonly ended: (inWords: string) => void;
  readonly log: (line: string) => void;
  readonly timers: Timers;
};

export type SupervisedChild<Line extends OverTheLine> = {
  start(): void;
  isReady(): boolean;
  /** True when the message was posted. If posting fails, the log says so in the words given. */
  tell(message: Line['told'], inCaseItFails: string): boolean;
  ask(call: Line['call'], withinMilliseconds: number): Promise<Outcome<Line['answer']>>;
  /** No process is started after this. The one that runs is left alone. */
  end(): void;
};

export type Outcome<Answer> = { answer: Answer } | { noAnswer: NoAnswerBecause };
export type NoAnswerBecause = 'notReady' | 'notAnswering' | 'ended';

/**
 * A system short of memory may never start the process, and then tells nothing more of it, not even
 * an exit.
 */
const STARTED_WITHIN_MILLISECONDS = 60_000;
const FIRST_RESTART_DELAY_MILLISECONDS = 1000;
const LONGEST_RESTART_DELAY_MILLISECONDS = 60_000;
const RESTART_DELAY_GROWS_BY = 2;

export function createSupervisedChild<Line extends OverTheLine>(
  parts: SupervisedChildParts<Line>,
): SupervisedChild<Line> {
  const { log, timers } = parts;
  const name = `the ${parts.name} process`;
  /** The calls that wait for an answer, in the order in which they were posted. */
  const waiting = new Map<unknown, (outcome: Outcome<Line['answer']>) => void>();
  let current: ChildProcess | null = null;
  let isReady = false;
  let isEnding = false;
  /** An id is never used again, so that a late answer can't be taken for another call's. */
  let lastCallId = 0;
  let restartDelay = FIRST_RESTART_DELAY_MILLISECONDS;
  let cancelTheRestart: (() => void) | null = null;

  function start(): void {
    if (isEnding) return;
    cancelTheRestart?.();
    cancelTheRestart = null;
    let child: ChildProcess;
    try {
      child = parts.startTheProcess();
    } catch (error) {
      log(`${name} could not be started: ${messageOf(error)}`);
      startLater();
      return;
    }
    current = child;
    isReady = false;
    const stopWaitingForIt = timers.after(STARTED_WITHIN_MILLISECONDS, () => {
      log(`${name} has not started within ${STARTED_WITHIN_MILLISECONDS} ms`);
      // A process that starts after all is asked to end: two at once would work on the same
      // recordings.
      child.on('spawned', () => child.end());
      takeTheEnd(null);
    });
    child.on('spawned', () => {
      stopWaitingForIt();
      log(`${name} is started: process ${child.processId()}`);
    });
    child.on('message', (message) => {
      if (child === current && isARecord(message)) take(message);
    });
    child.on('exit', (code) => {
      stopWaitingForIt();
      if (child === current) takeTheEnd(code);
    });
  }

  function startLater(): void {
    log(`starting ${name} again in ${restartDelay} ms`);
    cancelTheRestart = timers.after(restartDelay, start);
    restartDelay = Math.min(
      restartDelay * RESTART_DELAY_GROWS_BY,
      LONGEST_RESTART_DELAY_MILLISECONDS,
    );
  }

  function take(message: Record<string, unknown>): void {
    switch (message['kind']) {
      case 'ready':
        isReady = true;
        restartDelay = FIRST_RESTART_DELAY_MILLISECONDS;
        log(
          `${name} is ready: process ${String(message['processId'])}, ${parts.ffmpegInWords(String(message['ffmpeg']))}`,
        );
        parts.becameReady();
        break;
      case 'log':
        log(`${parts.name}: ${String(message['line'])}`);
        break;
      case 'answer': {
        const { kind: _kind, id, ...answer } = message;
        waiting.get(id)?.({ answer });
        break;
      }
      default:
        parts.heard(message as OtherMessage<Line['heard']>);
    }
  }

  function takeTheEnd(code: number | null): void {
    const wasReady = isReady;
    current = null;
    isReady = false;
    const inWords = `${name} has ended with code ${code}${parts.whatItWasDoing?.() ?? ''}`;
    log(inWords);
    for (const settle of waiting.values()) settle({ noAnswer: 'ended' });
    parts.ended(inWords);
    if (isEnding) return;
    if (wasReady) start();
    else startLater();
  }

  function tell(message: object, inCaseItFails: string): boolean {
    if (!isReady) return false;
    try {
      current?.post(message);
      return true;
    } catch (error) {
      log(`${inCaseItFails}: ${messageOf(error)}`);
      return false;
    }
  }

  return {
    start,
    isReady: () => isReady,
    tell,
    ask(call, withinMilliseconds) {
      if (!isReady) return Promise.resolve({ noAnswer: 'notReady' });
      lastCallId += 1;
      const id = lastCallId;
      return new Promise((resolve) => {
        const cancelTheLimit = timers.after(withinMilliseconds, () => {
          log(`${name} did not answer ${call.call} within ${withinMilliseconds} ms`);
          settle({ noAnswer: 'notAnswering' });
        });
        const settle = (outcome: Outcome<Line['answer']>): void => {
          waiting.delete(id);
          cancelTheLimit();
          resolve(outcome);
        };
        waiting.set(id, settle);
        const message = { kind: 'call', id, ...call };
        if (!tell(message, `${name} could not be given ${call.call}`)) {
          settle({ noAnswer: 'notReady' });
        }
      });
    },
    end() {
      isEnding = true;
      cancelTheRestart?.();
      cancelTheRestart = null;
    },
  };
}
