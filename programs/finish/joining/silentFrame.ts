/**
 * The frame that fills a recording's holes: what the capture's own encoder gives for silence, so
 * that it matches the frames around it. It is made once and kept in the run folder.
 */
import { readFile, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { codeOf, messageOf } from '../../shared/errors.ts';
import { writeWhole } from '../../shared/files/writeWhole.ts';
import { describeExit, exitWithin } from '../../shared/processes/runningProgram.ts';
import { adtsHeaderFor, readAdtsFrames } from '../../shared/sound/adts.ts';
import { startEncoder } from '../../shared/sound/encoder.ts';
import { BYTES_IN_A_SAMPLE, SAMPLE_RATE } from '../../shared/sound/soundFormat.ts';
import {
  CannotMakeTheSilentFrame,
  FfmpegCouldNotStart,
  NotTheComputersRate,
} from './joinFailures.ts';

const SILENCE_ENCODED_SECONDS = 10;
const ENCODER_MAY_TAKE_MILLISECONDS = 60_000;

function silentFrameFileName(sampleRate: number): string {
  return `silent-frame-${sampleRate}.aac`;
}

/** Gives the frame without its header. */
export async function silentFrameFor(
  runFolder: string,
  ffmpegPath: string,
  sampleRate: number,
  log: (line: string) => void,
): Promise<Uint8Array> {
  if (sampleRate !== SAMPLE_RATE) throw new NotTheComputersRate(sampleRate);
  const path = join(runFolder, silentFrameFileName(sampleRate));
  const kept = await keptFrame(path, log);
  if (kept !== null) return kept;
  const frame = await makeTheSilentFrame(ffmpegPath, sampleRate, log);
  await keep(path, frame, log);
  const bytes = Buffer.from(frame).toString('hex');
  log(`the silent frame for ${sampleRate} Hz was made by ${ffmpegPath}: ${bytes}`);
  return frame;
}

async function keptFrame(path: string, log: (line: string) => void): Promise<Uint8Array | null> {
  let bytes: Uint8Array;
  try {
    bytes = await readFile(path);
  } catch (error) {
    if (codeOf(error) !== 'ENOENT') {
      const why = messageOf(error);
      log(`the silent frame kept in ${path} could not be read, so it is made again: ${why}`);
    }
    return null;
  }
  const { frames, bytesSkipped, bytesLeftOver, headersOfAnotherFormat } = readAdtsFrames(bytes);
  const [frame, ...others] = frames;
  const oddities = others.length + bytesSkipped + bytesLeftOver + headersOfAnotherFormat.length;
  if (frame !== undefined && oddities === 0) return frame;
  log(`the silent frame kept in ${path} is not one whole frame, so it is made again`);
  return null;
}

/** A frame that could not be kept is made again the next time. */
async function keep(path: string, frame: Uint8Array, log: (line: string) => void): Promise<void> {
  // The name has this process's id, as a finishing process that is being replaced may write a frame
  // too.
  const beingWritten = `${path}.writing-${process.pid}`;
  try {
    const framed = Buffer.concat([adtsHeaderFor(frame.length), frame]);
    await writeWhole(path, framed, beingWritten);
  } catch (error) {
    log(`the silent frame could not be kept in ${path}: ${messageOf(error)}`);
    await rm(beingWritten, { force: true }).catch(() => {});
  }
}

async function makeTheSilentFrame(
  ffmpegPath: string,
  sampleRate: number,
  log: (line: string) => void,
): Promise<Uint8Array> {
  if (sampleRate !== SAMPLE_RATE) throw new NotTheComputersRate(sampleRate);
  const encoder = startEncoder(ffmpegPath, (line) =>
    log(`the encoder, making the silent frame: ${line}`),
  );
  try {
    const given: Buffer[] = [];
    encoder.standardOutput.on('data', (bytes: Buffer) => void given.push(bytes));
    // An encoder that has ended takes nothing more, and its exit says why.
    encoder.standardInput?.end(
      Buffer.alloc(SILENCE_ENCODED_SECONDS * SAMPLE_RATE * BYTES_IN_A_SAMPLE),
    );
    const exit = await exitWithin(encoder.exited, ENCODER_MAY_TAKE_MILLISECONDS);
    if (exit === null) {
      throw new CannotMakeTheSilentFrame(
        `the encoder had not finished after ${ENCODER_MAY_TAKE_MILLISECONDS} ms`,
      );
    }
    if (exit.couldNotStart !== undefined) throw new FfmpegCouldNotStart(exit.couldNotStart);
    if (exit.code !== 0) {
      throw new CannotMakeTheSilentFrame(`the encoder ended with ${describeExit(exit)}`);
    }
    const { frames } = readAdtsFrames(Buffer.concat(given));
    const frame = commonestFrame(frames);
    if (frame === null) {
      throw new CannotMakeTheSilentFrame(
        `no one frame was more than half of the ${frames.length} the encoder gave for silence`,
      );
    }
    return frame;
  } finally {
    encoder.end();
  }
}

/**
 * The frame that makes up more than half of those given. It can't be picked by its place, as the
 * first one and some others can carry the encoder's own version text.
 */
export function commonestFrame(frames: readonly Uint8Array[]): Uint8Array | null {
  const counts = new Map<string, number>();
  for (const frame of frames) {
    const bytes = Buffer.from(frame).toString('latin1');
    const count = (counts.get(bytes) ?? 0) + 1;
    if (count * 2 > frames.length) return frame;
    counts.set(bytes, count);
  }
  return null;
}
