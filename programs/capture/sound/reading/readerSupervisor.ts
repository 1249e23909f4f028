/**
 * Keeps one reader running and hands on its samples. It notices a reader that ends, cannot start or
 * gives nothing, and says at each second without sound whether zeros are due in its place.
 */
import { messageOf } from '../../../shared/errors.ts';
import {
  describeExit,
  type ProgramExit,
  type RunningProgram,
} from '../../../shared/processes/runningProgram.ts';
import { afterATick, givesNothing, newProgramWatch, type ProgramWatch } from '../programWatch.ts';
import { ticksBeforeTheNextAttempt } from '../retrySchedule.ts';
import { describeSource, isTheSameSource, type SoundSource } from '../soundSource.ts';
import type { Troubles } from '../troubles.ts';
import { takeWholeSamples } from './wholeSamples.ts';

/** What is told of a reader that failed: to the log, and to whoever decides when it starts again. */
export type ReaderFailure = {
  readonly why: string;
  /** The last lines of its error stream; none when it could not be started. */
  readonly linesSaid: readonly string[];
  /** Failures in a row, this one included. */
  readonly inARow: number;
  /** The next reader may be asked for at once, without `retryWaitIsOver` being told. */
  readonly retryWaitIsOver: boolean;
  readonly logLines: readonly string[];
};

export type ReaderEvents = {
  /** Called with whole samples, as they come. */
  samples(samples: Uint8Array): void;
  /** Called once for each tick in which no reader gave samples. */
  quietTick(fillerIsDue: boolean): void;
  /** Told at every failure, before the failure itself. */
  inputWentDown(): void;
  /**
   * Given together or not at all. With them, a failed reader starts again only when `readFrom` asks
   * for the same source once the retry wait is over: by then another input may have taken its
   * place. Without them, it starts again by the retry schedule.
   */
  failed?: ((failure: ReaderFailure) => void) | undefined;
  retryWaitIsOver?: (() => void) | undefined;
  log(line: string): void;
};

export type ReaderSupervisor = {
  /** Once only. */
  start(): void;
  /** Once a second. */
  tick(): void;
  /** Reads another source from now, or lets the same one be read again after a failure. */
  readFrom(next: SoundSource | null, asASwitch: boolean): void;
  /** Replaces the reader by another on the same source, though it did not fail. */
  startAgain(why: string): void;
  isGivingSound(): boolean;
  isRunning(): boolean;
  stop(): void;
  /** Also the number of the reader now running. */
  restarts(): number;
};

/** A single failure may be no more than a knocked plug. */
const READER_FAILURES_BEFORE_IT_IS_REPORTED = 3;
/** A reader that was only held up delivers the first quiet tick's samples late, in one burst. */
const QUIET_TICKS_BEFORE_FILLER = 2;
const TICKS_BEFORE_EACH_READER_IN_THE_APP = [0, 0, 1] as const;
const TICKS_BEFORE_EVERY_LATER_READER_IN_THE_APP = 2;

type Reader = {
  readonly program: RunningProgram;
  watch: ProgramWatch;
  /**
   * Kept for each reader: what the last one gave in the same tick does not mean that this one has
   * opened.
   */
  gaveSinceTheLastTick: boolean;
  oddByte: Uint8Array | null;
};

/**
 * These waits are shorter than the retry schedule's, as a listing must also show the input before.
 */
function ticksBeforeTheNextReaderInTheApp(failuresInARow: number): number {
  return (
    TICKS_BEFORE_EACH_READER_IN_THE_APP[failuresInARow] ??
    TICKS_BEFORE_EVERY_LATER_READER_IN_THE_APP
  );
}

/**
 * Only what comes from `reader` is acted on. A reader that was replaced, given up on or stopped can
 * go on giving bytes for a while, and its exit is no failure.
 */
export function createReaderSupervisor(
  startReader: (source: SoundSource) => RunningProgram,
  troubles: Troubles,
  events: ReaderEvents,
  firstSource: SoundSource | null,
): ReaderSupervisor {
  let reader: Reader | null = null;
  let source = firstSource;
  let readersStarted = 0;
  let failuresInARow = 0;
  let ticksUntilTheNextStart: number | null = null;
  let waitingToBeTold = false;
  let gaveSamplesSinceTheLastTick = false;
  /** Goes on counting when the reader changes. */
  let quietTicksInARow = 0;
  let inputIsDown = firstSource === null;
  let started = false;
  let stopped = false;

  function startOne(): void {
    ticksUntilTheNextStart = null;
    if (source === null) return;
    readersStarted += 1;
    let program: RunningProgram;
    try {
      program = startReader(source);
    } catch (error) {
      takeTheFailure(`the reader could not be started: ${messageOf(error)}`, []);
      return;
    }
    const begun: Reader = {
      program,
      watch: newProgramWatch(),
      gaveSinceTheLastTick: false,
      oddByte: null,
    };
    reader = begun;
    events.log(`reader started, ${processOf(begun)}`);
    program.standardOutput.on('data', (bytes: Uint8Array) => {
      if (begun === reader) takeOutput(begun, bytes);
    });
    program.standardOutput.on('error', (error) => {
      if (begun === reader) events.log(`the reader's output failed: ${error.message}`);
    });
    void program.exited.then((exit) => takeExit(begun, exit));
  }

  function takeOutput(from: Reader, bytes: Uint8Array): void {
    const { samples, oddByte } = takeWholeSamples(from.oddByte, bytes);
    from.oddByte = oddByte;
    if (samples.length === 0) return;
    from.gaveSinceTheLastTick = true;
    gaveSamplesSinceTheLastTick = true;
    inputIsDown = false;
    events.samples(samples);
  }

  function takeExit(from: Reader, exit: ProgramExit): void {
    if (from !== reader) return;
    reader = null;
    takeTheFailure(`the reader ended: ${describeExit(exit)}`, from.program.linesSaid());
  }

  function takeTheFailure(why: string, linesSaid: readonly string[]): void {
    inputIsDown = true;
    events.inputWentDown();
    failuresInARow += 1;
    if (events.failed) {
      const ticks = ticksBeforeTheNextReaderInTheApp(failuresInARow);
      waitingToBeTold = true;
      ticksUntilTheNextStart = ticks === 0 ? null : ticks;
      events.failed({
        why,
        linesSaid,
        inARow: failuresInARow,
        retryWaitIsOver: ticks === 0,
        logLines: [
          why,
          "the reader is started again only once a listing made after the retry schedule's " +
            `wait of ${ticks} ticks shows its input`,
        ],
      });
      reportIfItKeepsFailing();
      return;
    }
    events.log(why);
    reportIfItKeepsFailing();
    const ticks = ticksBeforeTheNextAttempt(failuresInARow);
    if (ticks === 0) {
      startOne();
    } else {
      ticksUntilTheNextStart = ticks;
      events.log(`the reader will be started again after ${ticks} ticks`);
    }
  }

  function reportIfItKeepsFailing(): void {
    if (failuresInARow >= READER_FAILURES_BEFORE_IT_IS_REPORTED) {
      troubles.begin('inputCannotBeRead');
    }
  }

  function theInputIsFine(): void {
    failuresInARow = 0;
    troubles.end('inputCannotBeRead');
    troubles.end('noSoundFromTheInput');
  }

  function countDown(): void {
    if (ticksUntilTheNextStart === null) return;
    ticksUntilTheNextStart -= 1;
    if (ticksUntilTheNextStart > 0) return;
    ticksUntilTheNextStart = null;
    if (events.failed) events.retryWaitIsOver?.();
    else startOne();
  }

  function judge(running: Reader): void {
    running.watch = afterATick(running.watch, running.gaveSinceTheLastTick);
    running.gaveSinceTheLastTick = false;
    if (!givesNothing(running.watch)) return;
    troubles.begin('noSoundFromTheInput');
    reader = null;
    running.program.end();
    takeTheFailure(
      `the reader gave no samples for ${running.watch.quietTicks} ticks and was ended`,
      running.program.linesSaid(),
    );
  }

  function readTheSameAgain(): void {
    if (!waitingToBeTold) return;
    if (ticksUntilTheNextStart !== null) {
      events.log(
        `told to read ${describeSource(source)} again with ${ticksUntilTheNextStart} ticks of the ` +
          "retry schedule's wait to go: not kept, as only word given once it is over starts the next",
      );
      return;
    }
    waitingToBeTold = false;
    if (started && reader === null) startOne();
  }

  /** The next reader is watched as one that is still opening, on ticks of its own. */
  function countTicksAfresh(): void {
    gaveSamplesSinceTheLastTick = false;
    quietTicksInARow = 0;
  }

  return {
    start() {
      if (started || stopped) return;
      started = true;
      startOne();
    },
    tick() {
      if (stopped) return;
      const gaveSamples = gaveSamplesSinceTheLastTick;
      gaveSamplesSinceTheLastTick = false;
      if (gaveSamples) {
        quietTicksInARow = 0;
        theInputIsFine();
      } else {
        quietTicksInARow += 1;
      }
      if (reader === null) countDown();
      else judge(reader);
      if (!gaveSamples) {
        events.quietTick(inputIsDown || quietTicksInARow >= QUIET_TICKS_BEFORE_FILLER);
      }
    },
    readFrom(next, asASwitch) {
      if (stopped) return;
      if (isTheSameSource(next, source)) {
        // Nothing is read, and a switch no longer fills the gap.
        if (next === null && !asASwitch) inputIsDown = true;
        readTheSameAgain();
        return;
      }
      const before = reader;
      reader = null;
      source = next;
      // What was counted belonged to the source before.
      waitingToBeTold = false;
      ticksUntilTheNextStart = null;
      theInputIsFine();
      if (asASwitch) countTicksAfresh();
      else inputIsDown = true;
      if (before !== null) {
        events.log(
          `the reader is ended, ${processOf(before)}, to read ${describeSource(next)}: no failure`,
        );
        before.program.end();
      }
      if (started) startOne();
    },
    startAgain(why) {
      if (stopped || reader === null) return;
      const before = reader;
      reader = null;
      countTicksAfresh();
      events.log(
        `the reader is ended, ${processOf(before)}, and another started reading ` +
          `${describeSource(source)}: ${why}`,
      );
      before.program.end();
      startOne();
    },
    isGivingSound() {
      if (reader === null || inputIsDown) return false;
      return (
        gaveSamplesSinceTheLastTick || (reader.watch.hasGivenAnything && quietTicksInARow === 0)
      );
    },
    isRunning: () => reader !== null,
    stop() {
      stopped = true;
      ticksUntilTheNextStart = null;
      const last = reader;
      reader = null;
      last?.program.end();
    },
    restarts: () => Math.max(readersStarted - 1, 0),
  };
}

function processOf({ program }: Reader): string {
  return `process ${program.processId ?? 'none'}`;
}
