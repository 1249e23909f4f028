/**
 * Stands in for a sound path's reader and encoder, without ffmpeg: the test says when the room
 * gives sound.
 */
import { PassThrough, Transform, type Duplex } from 'node:stream';
import type { Programs } from '../../programs/capture/sound/programs.ts';
import type { SoundSource } from '../../programs/capture/sound/soundSource.ts';
import type {
  ProgramExit,
  RunningProgram,
} from '../../programs/shared/processes/runningProgram.ts';
import { adtsHeaderFor } from '../../programs/shared/sound/adts.ts';
import { BYTES_IN_A_SAMPLE, SAMPLES_IN_A_FRAME } from '../../programs/shared/sound/soundFormat.ts';

/** About 40 dB below full scale. */
const A_SAMPLE_OF_SPEECH = 300;

export type ScriptedPrograms = Programs & {
  /** The source that each reader was started on, in their order. */
  readonly sourcesRead: readonly SoundSource[];
  /** Lets the running reader give this many frames, all of one sample. */
  readFrames(frames: number, sample?: number): void;
  /** Ends the running reader as though by itself, which is a failure. */
  failTheReader(...linesSaid: string[]): void;
  failTheEncoder(): void;
};

/** The encoder takes samples in any number, unless it is given a piece to wait for. */
export function createScriptedPrograms(samplesInAPiece = 1): ScriptedPrograms {
  const sourcesRead: SoundSource[] = [];
  let reader = new PassThrough();
  let encoder: Duplex | null = null;
  let linesSaid: string[] = [];
  return {
    sourcesRead,
    startReader(source) {
      sourcesRead.push(source);
      reader = new PassThrough();
      const lines: string[] = (linesSaid = []);
      return { ...runningProgram(reader, null), linesSaid: () => [...lines] };
    },
    startEncoder() {
      encoder = createEncoder();
      return { ...runningProgram(encoder, encoder), samplesInAPiece };
    },
    readFrames(frames, sample = A_SAMPLE_OF_SPEECH) {
      const samples = new Int16Array(frames * SAMPLES_IN_A_FRAME).fill(sample);
      // A reader that has ended gets nothing more.
      if (!reader.writableEnded) reader.write(new Uint8Array(samples.buffer));
    },
    failTheReader(...lines) {
      linesSaid.push(...lines);
      reader.end();
    },
    failTheEncoder: () => void encoder?.destroy(),
  };
}

/** An encoder that first gives one frame of nothing but its own delay, as ffmpeg does. */
function createEncoder(): Duplex {
  let samples = 0;
  let frames = 0;
  const giveFramesUpTo = (encoder: Transform, wanted: number): void => {
    for (; frames < wanted; frames += 1) {
      const frame = Uint8Array.of(frames >> 8, frames & 0xff, 1, 2, 3);
      encoder.push(Buffer.concat([adtsHeaderFor(frame.length), frame]));
    }
  };
  return new Transform({
    transform(chunk: Buffer, _encoding, done) {
      samples += chunk.length / BYTES_IN_A_SAMPLE;
      giveFramesUpTo(this, 1 + Math.floor(samples / SAMPLES_IN_A_FRAME));
      done();
    },
    flush(done) {
      giveFramesUpTo(this, 1 + Math.ceil(samples / SAMPLES_IN_A_FRAME));
      done();
    },
  });
}

function runningProgram(output: Duplex, input: Duplex | null): RunningProgram {
  const { promise: exited, resolve } = Promise.withResolvers<ProgramExit>();
  output.on('end', () => resolve({ code: 0, signal: null }));
  output.on('close', () => resolve({ code: null, signal: 'SIGKILL' }));
  return {
    linesSaid: () => [],
    processId: null,
    standardInput: input,
    standardOutput: output,
    end: () => void output.end(),
    exited,
  };
}
