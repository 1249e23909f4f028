/**
 * The test tone: samples made in this process, in the shape of a reader program, so that whatever
 * reads an input reads the tone the same way.
 */
import { Readable } from 'node:stream';
import type { ProgramExit, RunningProgram } from '../../../shared/processes/runningProgram.ts';
import { BYTES_IN_A_SAMPLE, SAMPLE_RATE } from '../../../shared/sound/soundFormat.ts';
import { FULL_SCALE } from '../meter.ts';

/**
 * A prime, so that the tone's period fits no buffer and no frame: a sample missing or repeated
 * shows as a jump of phase. A whole number, so that the pattern repeats every second.
 */
const TONE_HERTZ = 997;
/** 20 dB below full scale. */
const TONE_PEAK = FULL_SCALE / 10;
const MILLISECONDS_BETWEEN_GIVINGS = 20;
/** After a sleep, what is owed beyond this is dropped, never given in one burst. */
const MOST_SAMPLES_AT_ONCE = SAMPLE_RATE;

export type ToneOptions = {
  now?: () => number;
  /** Repeats the action at the interval until the function that it gives is called. */
  every?: (milliseconds: number, action: () => void) => () => void;
};

export function startToneSource({
  now = () => performance.now(),
  every = repeat,
}: ToneOptions = {}): RunningProgram {
  const { promise: exited, resolve: exit } = Promise.withResolvers<ProgramExit>();
  // What is pushed waits in the stream: the tone, like a microphone, does not wait for its reader.
  const standardOutput = new Readable({ read() {} });
  const startedAt = now();
  let samplesPassed = 0;
  let samplesGiven = 0;
  const stopGiving = every(MILLISECONDS_BETWEEN_GIVINGS, () => {
    // Counted from the start each time, so that no rounding adds up.
    const passed = Math.floor(((now() - startedAt) * SAMPLE_RATE) / 1000);
    const due = Math.min(passed - samplesPassed, MOST_SAMPLES_AT_ONCE);
    samplesPassed = passed;
    if (due <= 0) return;
    standardOutput.push(toneToGive(samplesGiven, due));
    samplesGiven += due;
  });
  let hasEnded = false;
  return {
    linesSaid: () => [],
    processId: null,
    standardInput: null,
    standardOutput,
    end() {
      if (hasEnded) return;
      hasEnded = true;
      stopGiving();
      standardOutput.push(null);
      exit({ code: 0, signal: null });
    },
    exited,
  };
}

/** The tone from the sample of that number on, counted from its beginning. */
export function toneSamples(firstSample: number, count: number): Uint8Array {
  const samples = new Uint8Array(count * BYTES_IN_A_SAMPLE);
  const second = oneSecondOfTone();
  let from = (firstSample % SAMPLE_RATE) * BYTES_IN_A_SAMPLE;
  for (let at = 0; at < samples.length; from = 0) {
    const stretch = second.subarray(from, from + samples.length - at);
    samples.set(stretch, at);
    at += stretch.length;
  }
  return samples;
}

/** Copies only across the end of the second: nobody changes samples once they are given. */
function toneToGive(firstSample: number, count: number): Uint8Array {
  const from = firstSample % SAMPLE_RATE;
  const to = from + count;
  if (to > SAMPLE_RATE) return toneSamples(from, count);
  return oneSecondOfTone().subarray(from * BYTES_IN_A_SAMPLE, to * BYTES_IN_A_SAMPLE);
}

let theSecond: Uint8Array | null = null;

function oneSecondOfTone(): Uint8Array {
  if (theSecond !== null) return theSecond;
  theSecond = new Uint8Array(SAMPLE_RATE * BYTES_IN_A_SAMPLE);
  const view = new DataView(theSecond.buffer);
  for (let sample = 0; sample < SAMPLE_RATE; sample += 1) {
    const size = Math.sin((2 * Math.PI * TONE_HERTZ * sample) / SAMPLE_RATE) * TONE_PEAK;
    view.setInt16(sample * BYTES_IN_A_SAMPLE, Math.round(size), true);
  }
  return theSecond;
}

function repeat(milliseconds: number, action: () => void): () => void {
  const timer = setInterval(action, milliseconds);
  return () => clearInterval(timer);
}
