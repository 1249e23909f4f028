/**
 * Keeps one encoder running for the whole broadcast and numbers its frames. An encoder that fails
 * is replaced, and the next is given every sample that had not become a frame.
 */
import type { Writable } from 'node:stream';
import { messageOf } from '../../../shared/errors.ts';
import {
  describeExit,
  exitWithin,
  type RunningProgram,
} from '../../../shared/processes/runningProgram.ts';
import { realTimers, type Timers } from '../../../../tools/timers.ts';
import { createAdtsSplitter, type AdtsSplitter } from '../../../shared/sound/adts.ts';
import {
  BYTES_IN_A_SAMPLE,
  SAMPLE_RATE,
  SAMPLES_IN_A_FRAME,
  type FrameOrigin,
  type SoundFrame,
} from '../../../shared/sound/soundFormat.ts';
import { afterATick, givesNothing, newProgramWatch, type ProgramWatch } from '../programWatch.ts';
import { ticksBeforeTheNextAttempt } from '../retrySchedule.ts';
import type { Troubles } from '../troubles.ts';
import { createSamplesKept } from './samplesKept.ts';

export type EncoderEvents = {
  frame(frame: SoundFrame): void;
  log(line: string): void;
};

/** Samples are counted, unless a name says otherwise. */
export type EncoderCounts = {
  /** A sample given again to a later encoder counts again. */
  samplesGivenToEncoders: number;
  samplesGivenAgain: number;
  /** Samples that the running encoder has not taken yet. */
  samplesWaiting: number;
  /** Samples that were dropped, as more than a minute of them waited for an encoder. */
  samplesLetGo: number;
  samplesLostAtTheStop: number;
  bytesSkipped: number;
  framesOfAnotherFormat: number;
  encoderRestarts: number;
};

export type EncoderSupervisor = {
  start(): void;
  /** Takes whole samples, whose bytes nobody changes from then on. */
  take(samples: Uint8Array, from: FrameOrigin): void;
  /** Once a second. */
  tick(): void;
  /** Done once no further frame can come; the last frames come before. */
  stop(waitMilliseconds: number): Promise<void>;
  counts(): EncoderCounts;
};

/**
 * An encoder's first frame holds only its own delay and is dropped. Handed on, the first frame of a
 * later encoder would cover the last frame's time once more.
 */
const ENCODER_RUN_IN_FRAMES = 1;
const SAMPLES_WAITING_BEFORE_THE_ENCODER_IS_REPLACED = 10 * SAMPLE_RATE;
const SAMPLES_THAT_MAY_AWAIT_FRAMES = 60 * SAMPLE_RATE;
/** Frames that were encoded together are handed on together: the first waits this long at most. */
const FRAMES_ARE_GATHERED_FOR_MILLISECONDS = 20;

type RunningEncoder = {
  readonly program: RunningProgram;
  readonly input: Writable;
  readonly splitter: AdtsSplitter;
  readonly samplesInAPiece: number;
  /** What the encoder gave and is not taken yet, and how to call off the timer that would take it. */
  output: Uint8Array[];
  callOffTheTimer: (() => void) | null;
  watch: ProgramWatch;
  /** The frames of its run-in and its lead-in, which hold no new sound. */
  framesToDrop: number;
  /** Kept for each encoder, so that the last one's frames do not count as this one's opening. */
  gaveSinceTheLastTick: boolean;
  samplesInTheWrite: number;
  inputIsClosed: boolean;
  /** Null until the encoder has given frames, as a backlog can only grow before. */
  unframedAtTheLastTick: number | null;
};

/**
 * At most one encoder runs, as `running`. What still comes from an earlier one (bytes, an exit, the
 * end of a write) is ignored.
 */
export function createEncoderSupervisor(
  startEncoder: () => RunningProgram,
  troubles: Troubles,
  events: EncoderEvents,
  timers: Timers = realTimers,
): EncoderSupervisor {
  const kept = createSamplesKept();
  let running: RunningEncoder | null = null;
  let stopped = false;
  let encodersStarted = 0;
  let failuresInARow = 0;
  let ticksUntilTheNextStart: number | null = null;
  let nextFrameNumber = 0;
  let framesCameSinceTheLastTick = false;
  let samplesCameSinceTheLastTick = false;

  let samplesGivenToEncoders = 0;
  let samplesGivenAgain = 0;
  let samplesLetGo = 0;
  let samplesLostAtTheStop = 0;
  let bytesSkipped = 0;
  let framesOfAnotherFormat = 0;

  function startAnother(): void {
    ticksUntilTheNextStart = null;
    encodersStarted += 1;
    letGoOfWhatIsTooOld();
    let program: RunningProgram;
    try {
      program = startEncoder();
    } catch (error) {
      failed(`the encoder could not be started: ${messageOf(error)}`);
      return;
    }
    if (program.standardInput === null) {
      program.end();
      failed('the encoder has no standard input to take samples');
      return;
    }
    const encoder: RunningEncoder = {
      program,
      input: program.standardInput,
      splitter: createAdtsSplitter(),
      samplesInAPiece: program.samplesInAPiece ?? 1,
      output: [],
      callOffTheTimer: null,
      watch: newProgramWatch(),
      framesToDrop: ENCODER_RUN_IN_FRAMES + kept.leadInFrames(),
      gaveSinceTheLastTick: false,
      samplesInTheWrite: 0,
      inputIsClosed: false,
      unframedAtTheLastTick: null,
    };
    running = encoder;
    events.log(`encoder started, process ${program.processId ?? 'none'}`);
    program.standardOutput.on('data', (bytes: Uint8Array) => {
      if (encoder === running) outputCame(encoder, bytes);
    });
    program.standardOutput.on('error', (error) => {
      if (encoder === running) events.log(`the encoder's output failed: ${error.message}`);
    });
    void replaceOnceItEnds(encoder);
    giveWhatIsWaiting(encoder);
  }

  async function replaceOnceItEnds(encoder: RunningEncoder): Promise<void> {
    const exit = await encoder.program.exited;
    if (encoder === running && !stopped) failed(`the encoder ended: ${describeExit(exit)}`);
  }

  /** Drops whole frames' time and skips their numbers, so that later frames keep their true times. */
  function letGoOfWhatIsTooOld(): void {
    const unframed = kept.samplesNotYetFramed();
    const excess = unframed - SAMPLES_THAT_MAY_AWAIT_FRAMES;
    if (excess <= 0) return;
    const frames = Math.ceil(excess / SAMPLES_IN_A_FRAME);
    const samples = kept.letTheOldestGo(unframed - frames * SAMPLES_IN_A_FRAME);
    samplesLetGo += samples;
    nextFrameNumber += frames;
    events.log(
      `let go of the oldest ${samples} samples, ${frames} frames' time: ` +
        'no encoder had turned them into frames',
    );
  }

  /** Writes one piece at a time, so that it is always known what the encoder has not taken. */
  function giveWhatIsWaiting(encoder: RunningEncoder): void {
    if (encoder.samplesInTheWrite > 0 || encoder.inputIsClosed) return;
    writeWhatIsWaiting(encoder, encoder.samplesInAPiece);
  }

  function writeWhatIsWaiting(encoder: RunningEncoder, samplesInAPiece: number): void {
    const bytes = kept.takeNotYetGiven(samplesInAPiece);
    if (bytes === null) return;
    const samples = bytes.length / BYTES_IN_A_SAMPLE;
    encoder.samplesInTheWrite += samples;
    samplesGivenToEncoders += samples;
    encoder.input.write(bytes, (error) => {
      if (encoder !== running) return;
      if (error) {
        // The encoder has ended or is ending, and its exit is acted on. Nothing more is written to
        // it.
        events.log(`a write to the encoder failed: ${error.message}`);
        return;
      }
      encoder.samplesInTheWrite -= samples;
      giveWhatIsWaiting(encoder);
    });
  }

  /**
   * ffmpeg writes the frames of one piece one by one. Taken together, they wake the disk and the
   * sending thread only once.
   */
  function outputCame(encoder: RunningEncoder, bytes: Uint8Array): void {
    encoder.output.push(bytes);
    if (encoder.samplesInAPiece <= SAMPLES_IN_A_FRAME || encoder.inputIsClosed) {
      takeOutput(encoder);
    } else {
      encoder.callOffTheTimer ??= timers.after(FRAMES_ARE_GATHERED_FOR_MILLISECONDS, () =>
        takeOutput(encoder),
      );
    }
  }

  function takeOutput(encoder: RunningEncoder | null): void {
    if (encoder === null || encoder.output.length === 0) return;
    encoder.callOffTheTimer?.();
    encoder.callOffTheTimer = null;
    const bytes = Buffer.concat(encoder.output);
    encoder.output = [];
    const found = encoder.splitter.push(bytes);
    if (found.bytesSkipped > 0) {
      bytesSkipped += found.bytesSkipped;
      events.log(`skipped ${found.bytesSkipped} bytes from the encoder that were not a frame`);
    }
    for (const reason of found.headersOfAnotherFormat) {
      framesOfAnotherFormat += 1;
      if (troubles.begin('encoderGaveAnotherFormat')) {
        events.log(`the encoder gave a frame with ${reason}`);
      }
    }
    for (const sound of found.frames) takeFrame(encoder, sound);
  }

  function takeFrame(encoder: RunningEncoder, sound: Uint8Array): void {
    framesCameSinceTheLastTick = true;
    encoder.gaveSinceTheLastTick = true;
    if (encoder.framesToDrop > 0) {
      encoder.framesToDrop -= 1;
      return;
    }
    const from = kept.frameCame(encoder.inputIsClosed);
    if (from === null) return;
    const number = nextFrameNumber;
    nextFrameNumber += 1;
    // Copied, as a frame sent to another thread would take along all the memory that it shares.
    events.frame({ number, sound: new Uint8Array(sound), from });
  }

  function failed(reason: string): void {
    takeOutput(running);
    events.log(reason);
    running?.program.end();
    running = null;
    const samples = kept.forgetWhatWasGiven();
    if (samples > 0) {
      samplesGivenAgain += samples;
      events.log(`${samples} samples had not become frames and will be given again`);
    }
    failuresInARow += 1;
    const ticks = ticksBeforeTheNextAttempt(failuresInARow);
    if (ticks === 0) {
      startAnother();
    } else {
      ticksUntilTheNextStart = ticks;
      events.log(`an encoder will be started again after ${ticks} ticks`);
    }
  }

  function countDown(): void {
    if (ticksUntilTheNextStart === null) return;
    ticksUntilTheNextStart -= 1;
    if (ticksUntilTheNextStart <= 0) startAnother();
  }

  function judge(encoder: RunningEncoder, samplesCame: boolean): void {
    const gave = encoder.gaveSinceTheLastTick;
    encoder.gaveSinceTheLastTick = false;
    // An encoder that was given nothing is not to blame for giving nothing.
    encoder.watch =
      gave || samplesCame ? afterATick(encoder.watch, gave) : { ...encoder.watch, quietTicks: 0 };
    if (givesNothing(encoder.watch)) {
      failed(`the encoder gave no frames for ${encoder.watch.quietTicks} ticks and was ended`);
      return;
    }
    const waiting = samplesWaiting();
    // A new encoder may begin with a long backlog: while that gets smaller, it is catching up.
    const isCatchingUp =
      encoder.unframedAtTheLastTick === null ||
      kept.samplesNotYetFramed() < encoder.unframedAtTheLastTick;
    if (waiting > SAMPLES_WAITING_BEFORE_THE_ENCODER_IS_REPLACED && !isCatchingUp) {
      failed(`the encoder fell behind, with ${waiting} samples waiting, and was ended`);
    }
  }

  function samplesWaiting(): number {
    return kept.samplesNotYetGiven() + (running?.samplesInTheWrite ?? 0);
  }

  return {
    start() {
      if (!stopped && running === null) startAnother();
    },
    take(samples, from) {
      if (stopped) return;
      takeOutput(running);
      kept.add(samples, from);
      samplesCameSinceTheLastTick = true;
      if (running !== null) giveWhatIsWaiting(running);
    },
    tick() {
      if (stopped) return;
      takeOutput(running);
      const framesCame = framesCameSinceTheLastTick;
      const samplesCame = samplesCameSinceTheLastTick;
      framesCameSinceTheLastTick = false;
      samplesCameSinceTheLastTick = false;
      if (framesCame) failuresInARow = 0;
      if (running === null) countDown();
      else judge(running, samplesCame);

      const unframed = kept.samplesNotYetFramed();
      if (running?.watch.hasGivenAnything) running.unframedAtTheLastTick = unframed;
      if (unframed > SAMPLES_THAT_MAY_AWAIT_FRAMES) {
        troubles.begin('encoderNotWorking');
      } else if (framesCame) {
        troubles.end('encoderNotWorking');
        troubles.end('encoderGaveAnotherFormat');
      }
    },
    async stop(waitMilliseconds) {
      stopped = true;
      ticksUntilTheNextStart = null;
      const encoder = running;
      if (encoder === null) {
        events.log('stopped with no encoder running');
      } else {
        takeOutput(encoder);
        // Set before the last samples are written: their frames are then taken as they come,
        // without the timer.
        encoder.inputIsClosed = true;
        writeWhatIsWaiting(encoder, 1);
        encoder.input.end();
        const exit = await exitWithin(encoder.program.exited, waitMilliseconds);
        running = null;
        if (exit === null) {
          events.log(
            `the encoder had not ended ${waitMilliseconds} ms after its input was closed ` +
              'and was ended',
          );
          encoder.program.end();
        } else {
          events.log(`the encoder ended at the stop: ${describeExit(exit)}`);
        }
      }
      samplesLostAtTheStop = kept.samplesNotYetFramed();
      if (samplesLostAtTheStop > 0) {
        events.log(
          `${samplesLostAtTheStop} samples had not become frames when the stop was over, ` +
            'and are lost',
        );
      }
    },
    counts: () => ({
      samplesGivenToEncoders,
      samplesGivenAgain,
      samplesWaiting: samplesWaiting(),
      samplesLetGo,
      samplesLostAtTheStop,
      bytesSkipped,
      framesOfAnotherFormat,
      encoderRestarts: Math.max(encodersStarted - 1, 0),
    }),
  };
}
