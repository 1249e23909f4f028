/**
 * One broadcast's sound, from the moment the input delivers it to the moment it leaves as encoded
 * frames. Whatever happens to the input or the encoder, frames go on.
 */
import {
  BYTES_IN_A_SAMPLE,
  SAMPLE_RATE,
  type FrameOrigin,
  type SoundFrame,
} from '../../shared/sound/soundFormat.ts';
import type { Timers } from '../../../tools/timers.ts';
import type { Programs } from './programs.ts';
import { createEncoderSupervisor, type EncoderCounts } from './encoding/encoderSupervisor.ts';
import { createMeter, SILENT_LEVEL, type SoundLevel } from './meter.ts';
import { QUIET_TICKS_WHILE_IT_BEGINS } from './programWatch.ts';
import { createReaderSupervisor, type ReaderFailure } from './reading/readerSupervisor.ts';
import { createSamplesFile, type SamplesFile } from './reading/samplesFile.ts';
import { createSilenceGate, type RoomReplacement } from './silenceGate.ts';
import { createSoundAgainstTheClock } from './reading/soundAgainstTheClock.ts';
import { describeSource, isTheSameSource, type SoundSource } from './soundSource.ts';
import type { SecondTicks } from './ticks.ts';
import { createTroubles, type TroublesListener } from './troubles.ts';

export type { RoomReplacement };

/**
 * A switch is a change of input whose gap is filled with zeros by the clock, recorded as the room's
 * sound.
 */
export type SwitchEnding =
  | 'byTheNewReadersSamples'
  | 'byTheNewReaderGoingDown'
  | 'byAChangeThatIsNoSwitch'
  | 'byTheStop';

export type SoundPathListener = TroublesListener & {
  /** Called during the stop too, and never once the stop is over. */
  frame(frame: SoundFrame): void;
  level(level: SoundLevel): void;
  log(line: string): void;
  /** Told before the reader in use is ended. */
  switchBegins(): void;
  switchEnded(ending: SwitchEnding, samplesOfZeros: number): void;
  /** Given together or not at all, and passed on to the readers' supervisor. */
  readerFailed?(failure: ReaderFailure): void;
  retryWaitIsOver?(): void;
};

export type SoundPathOptions = {
  ticks: SecondTicks;
  timers?: Timers;
  firstSource: SoundSource | null;
  monotonicMilliseconds(): number;
  adjournmentSamples: Uint8Array | null;
  /** A file that keeps the reader's first samples as they came. */
  keepSamplesIn: string | null;
  keepSamplesSeconds?: number;
};

/** Samples are counted, unless a name says frames, bytes or restarts. */
export type SoundPathCounts = EncoderCounts & {
  samplesRead: number;
  samplesOfFiller: number;
  samplesOfSwitchZeros: number;
  framesOut: Record<FrameOrigin, number>;
  readerRestarts: number;
  readerRestartsForRunningAhead: number;
};

export type SoundPath = {
  /** Once only. */
  start(): void;
  openGate(): void;
  closeGate(): void;
  replaceTheRoom(replacement: RoomReplacement): void;
  readFrom(source: SoundSource | null, asASwitch?: boolean): void;
  /** Every call gives the same promise. */
  stop(): Promise<void>;
  /** At any time, after the stop too. */
  counts(): SoundPathCounts;
};

/** The longest wait for the encoder's last frames. */
const STOP_WAIT_MILLISECONDS = 2000;
/** These lines let the count of samples be compared with the log's own times. */
const TICKS_BETWEEN_SAMPLE_COUNT_LINES = 60;
const SECONDS_OF_SAMPLES_KEPT_UNLESS_TOLD = 60;
/** A switch begins up to a second before a tick, and ticks come late. */
const SECONDS_THE_ZEROS_MAY_RUN_AHEAD_OF_THE_TICKS = 2;
const WHY_A_READER_AHEAD_IS_STARTED_AGAIN =
  'the reader is started again: the sound ran more than 5 % ahead of the clock in 2 windows of ' +
  "10 s in a row, as a reader that takes the input's samples in the wrong format does";

type Switch = {
  readonly atMilliseconds: number;
  samplesFed: number;
  ticksWithNoReader: number;
  ticksSince: number;
  heldToTheTicksSaid: boolean;
};

export function createSoundPath(
  programs: Programs,
  listener: SoundPathListener,
  options: SoundPathOptions,
): SoundPath {
  const log = (line: string): void => listener.log(line);
  const troubles = createTroubles(listener);
  const meter = createMeter((level) => listener.level(level));
  const gate = createSilenceGate(options.adjournmentSamples, (whatChanged) =>
    log(`${whatChanged} after ${samplesRead} samples read`),
  );
  const againstTheClock = createSoundAgainstTheClock(() => options.monotonicMilliseconds(), log);
  const framesOut: Record<FrameOrigin, number> = { room: 0, silence: 0, filler: 0 };
  const encoders = createEncoderSupervisor(
    () => programs.startEncoder(),
    troubles,
    {
      frame(frame) {
        framesOut[frame.from] += 1;
        listener.frame(frame);
      },
      log,
    },
    options.timers,
  );
  const readers = createReaderSupervisor(
    (source) => programs.startReader(source),
    troubles,
    {
      samples: takeSamples,
      quietTick,
      inputWentDown: () => endTheSwitch('byTheNewReaderGoingDown'),
      failed: listener.readerFailed && ((failure) => listener.readerFailed?.(failure)),
      retryWaitIsOver: () => listener.retryWaitIsOver?.(),
      log,
    },
    options.firstSource,
  );

  let samplesFile: SamplesFile | null = null;
  let started = false;
  let stopping: Promise<void> | null = null;
  let sourceLastTold = options.firstSource;
  let samplesRead = 0;
  let samplesOfFiller = 0;
  let samplesOfSwitchZeros = 0;
  let ticks = 0;
  let aTickIsBeingHandedOn = false;
  let aSwitchEndedInThisTick = false;
  let switchUnderWay: Switch | null = null;
  let readerRestartsForRunningAhead = 0;

  function takeSamples(samples: Uint8Array): void {
    endTheSwitch('byTheNewReadersSamples');
    samplesRead += samples.length / BYTES_IN_A_SAMPLE;
    againstTheClock.samplesCame(readers.restarts(), samplesRead);
    meter.add(samples);
    samplesFile?.add(samples);
    giveThroughTheGate(samples);
  }

  function giveThroughTheGate(samples: Uint8Array): void {
    const passed = gate.pass(samples);
    encoders.take(passed.samples, passed.from);
  }

  function quietTick(fillerIsDue: boolean): void {
    listener.level(SILENT_LEVEL);
    if (switchUnderWay !== null) {
      switchUnderWay.ticksSince += 1;
      feedTheSwitch(switchUnderWay);
      if (readers.isRunning()) return;
      switchUnderWay.ticksWithNoReader += 1;
      if (switchUnderWay.ticksWithNoReader >= QUIET_TICKS_WHILE_IT_BEGINS) {
        endTheSwitch('byTheNewReaderGoingDown');
      }
      return;
    }
    // The zeros of a switch that has just ended reach up to now.
    if (aSwitchEndedInThisTick || !fillerIsDue) return;
    // The adjournment sound takes the place of filler too: it is switched on in a break, when
    // microphones are switched off.
    const zeros = new Uint8Array(SAMPLE_RATE * BYTES_IN_A_SAMPLE);
    encoders.take(gate.pass(zeros).samples, 'filler');
    samplesOfFiller += SAMPLE_RATE;
  }

  function beginASwitch(): void {
    listener.switchBegins();
    switchUnderWay = {
      atMilliseconds: options.monotonicMilliseconds(),
      samplesFed: 0,
      ticksWithNoReader: 0,
      ticksSince: 0,
      heldToTheTicksSaid: false,
    };
  }

  /**
   * The zeros are counted by the clock, but no further than the ticks allow: a sleep moves the
   * clock alone, and must not become minutes of zeros recorded as the room.
   */
  function feedTheSwitch(underWay: Switch): void {
    const milliseconds = options.monotonicMilliseconds() - underWay.atMilliseconds;
    const byTheClock = Math.max(Math.floor((milliseconds * SAMPLE_RATE) / 1000), 0);
    const mostByTheTicks =
      (underWay.ticksSince + SECONDS_THE_ZEROS_MAY_RUN_AHEAD_OF_THE_TICKS) * SAMPLE_RATE;
    if (byTheClock > mostByTheTicks && !underWay.heldToTheTicksSaid) {
      underWay.heldToTheTicksSaid = true;
      log(
        `the clock has run ${byTheClock - mostByTheTicks} samples' time ahead of the ticks since ` +
          'the switch: the zeros are held to the ticks',
      );
    }
    const zeros = Math.min(byTheClock, mostByTheTicks) - underWay.samplesFed;
    if (zeros <= 0) return;
    underWay.samplesFed += zeros;
    samplesOfSwitchZeros += zeros;
    giveThroughTheGate(new Uint8Array(zeros * BYTES_IN_A_SAMPLE));
  }

  function endTheSwitch(ending: SwitchEnding): void {
    const ended = switchUnderWay;
    if (ended === null) return;
    feedTheSwitch(ended);
    switchUnderWay = null;
    if (aTickIsBeingHandedOn) aSwitchEndedInThisTick = true;
    log(`the switch is over (${ending}): ${ended.samplesFed} samples of zeros were fed for it`);
    listener.switchEnded(ending, ended.samplesFed);
  }

  function startAReaderThatRunsAheadAgain(): void {
    if (switchUnderWay !== null || !againstTheClock.tick(readers.restarts(), samplesRead)) return;
    readerRestartsForRunningAhead += 1;
    // The restart counts as a switch to the same input, so that no new part of the recording
    // begins.
    if (readers.isGivingSound()) beginASwitch();
    readers.startAgain(WHY_A_READER_AHEAD_IS_STARTED_AGAIN);
  }

  function tick(): void {
    if (stopping !== null) return;
    ticks += 1;
    // The encoders' tick comes first: the readers' may give filler, of which no frame can have been
    // made yet.
    encoders.tick();
    aTickIsBeingHandedOn = true;
    aSwitchEndedInThisTick = false;
    try {
      readers.tick();
    } finally {
      aTickIsBeingHandedOn = false;
    }
    startAReaderThatRunsAheadAgain();
    if (ticks % TICKS_BETWEEN_SAMPLE_COUNT_LINES === 0) {
      const milliseconds = Math.floor((samplesRead * 1000) / SAMPLE_RATE);
      log(
        `after ${ticks} ticks: ${samplesRead} samples read, which is ${milliseconds} ms of sound`,
      );
    }
  }

  async function stopEverything(): Promise<void> {
    endTheSwitch('byTheStop');
    readers.stop();
    await encoders.stop(STOP_WAIT_MILLISECONDS);
    await samplesFile?.close();
    log(`the sound path stopped: ${JSON.stringify(counts())}`);
  }

  function counts(): SoundPathCounts {
    return {
      samplesRead,
      samplesOfFiller,
      samplesOfSwitchZeros,
      ...encoders.counts(),
      framesOut: { ...framesOut },
      readerRestarts: readers.restarts(),
      readerRestartsForRunningAhead,
    };
  }

  return {
    start() {
      if (started || stopping !== null) return;
      started = true;
      if (options.keepSamplesIn !== null) {
        const seconds = options.keepSamplesSeconds ?? SECONDS_OF_SAMPLES_KEPT_UNLESS_TOLD;
        samplesFile = createSamplesFile(options.keepSamplesIn, seconds * SAMPLE_RATE, log);
      }
      options.ticks.onTick(tick);
      // The encoder starts first, to be there for the first samples.
      encoders.start();
      readers.start();
    },
    openGate: () => gate.open(),
    closeGate: () => gate.close(),
    replaceTheRoom: (replacement) => gate.replaceTheRoom(replacement),
    readFrom(source, asASwitch = false) {
      if (stopping !== null) return;
      if (switchUnderWay !== null && !asASwitch) endTheSwitch('byAChangeThatIsNoSwitch');
      // A switch already under way goes on, whichever input it now waits for.
      if (
        asASwitch &&
        switchUnderWay === null &&
        !isTheSameSource(source, sourceLastTold) &&
        readers.isGivingSound()
      ) {
        beginASwitch();
        log(
          `a switch to ${describeSource(source)}: the gap is filled with zeros as the room's, by ` +
            "the clock, until the new reader's first samples",
        );
      }
      sourceLastTold = source;
      readers.readFrom(source, switchUnderWay !== null);
    },
    stop: () => (stopping ??= stopEverything()),
    counts,
  };
}
