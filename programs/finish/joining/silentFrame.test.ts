/*
 * Tests how the silent frame for a sample rate is obtained: read from a file kept in the folder,
 * or else made with ffmpeg and kept there. The log lines and the folder's contents show which way
 * was taken. Tests that make a frame need an ffmpeg that runs at `FFMPEG`.
 */
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { adtsHeaderFor } from '../../shared/sound/adts.ts';
import { FFMPEG } from '../../../testing/sound/decodedSound.ts';
import { temporaryFolder } from '../../../testing/temporaryFolder.ts';
import { FfmpegCouldNotStart, NotTheComputersRate } from './joinFailures.ts';
import { commonestFrame, silentFrameFor } from './silentFrame.ts';

const FILE = 'silent-frame-48000.aac';
/**
 * With this path a call can succeed only if it never needs to start ffmpeg.
 */
const NO_FFMPEG = '/nowhere/ffmpeg';
const frames = (...bytes: number[]) => bytes.map((byte) => Uint8Array.of(byte));
const framed = (frame: Uint8Array) => Buffer.concat([adtsHeaderFor(frame.length), frame]);
const madeWithoutFfmpeg = (rate: number) =>
  silentFrameFor(temporaryFolder(), NO_FFMPEG, rate, () => {});

test('the frame is made once, kept, and read back without an encoder', async () => {
  const folder = temporaryFolder();
  const lines: string[] = [];
  const log = (line: string) => void lines.push(line);
  const made = await silentFrameFor(folder, FFMPEG, 48_000, log);
  expect(lines.at(-1)).toBe(
    `the silent frame for 48000 Hz was made by ${FFMPEG}: ${Buffer.from(made).toString('hex')}`,
  );
  expect(readdirSync(folder)).toEqual([FILE]);
  expect(readFileSync(join(folder, FILE))).toEqual(framed(made));
  // Emptied so that the second call can be seen to log nothing.
  lines.length = 0;
  expect(Buffer.from(await silentFrameFor(folder, NO_FFMPEG, 48_000, log))).toEqual(
    Buffer.from(made),
  );
  expect(lines).toEqual([]);
});

test('a kept file that is not one whole frame is made again', async () => {
  const frame = framed(Buffer.of(1, 2, 3));
  // `Buffer.from` copies, so the next line leaves `frame` itself unchanged.
  const ofAnotherRate = Buffer.from(frame);
  // In an ADTS header, four bits of this byte give the rate: 0x50 holds index 4, 44,100 Hz, where
  // 48,000 Hz is index 3.
  ofAnotherRate.writeUInt8(0x50, 2);
  for (const odd of [Buffer.concat([frame, frame]), frame.subarray(1), ofAnotherRate]) {
    const folder = temporaryFolder();
    writeFileSync(join(folder, FILE), odd);
    const lines: string[] = [];
    await silentFrameFor(folder, FFMPEG, 48_000, (line) => void lines.push(line));
    expect(lines[0]).toMatch('is not one whole frame, so it is made again');
    expect(readFileSync(join(folder, FILE))).not.toEqual(odd);
  }
});

test('a frame that cannot be kept is used all the same', async () => {
  const folder = temporaryFolder();
  // A folder under the file's name makes both the reading and the keeping fail.
  mkdirSync(join(folder, FILE));
  const lines: string[] = [];
  const frame = await silentFrameFor(folder, FFMPEG, 48_000, (line) => void lines.push(line));
  expect(frame.length).toBeGreaterThan(0);
  expect(lines.join('\n')).toMatch(/could not be read.*\n(.*\n)*.*could not be kept in/);
  // The failed attempt to keep the frame must leave no other file behind.
  expect(readdirSync(folder)).toEqual([FILE]);
});

test('no frame is made for another rate, or without an ffmpeg', async () => {
  await expect(madeWithoutFfmpeg(44_100)).rejects.toThrow(NotTheComputersRate);
  await expect(madeWithoutFfmpeg(48_000)).rejects.toThrow(FfmpegCouldNotStart);
});

test('the frame is the one that more than half of them are', () => {
  // 1 comes three times in five, which is more than half. Below, two in four is exactly half, and
  // that gives null.
  expect(commonestFrame(frames(9, 1, 8, 1, 1))).toEqual(Uint8Array.of(1));
  expect(commonestFrame(frames(1, 1, 2, 3))).toBeNull();
  expect(commonestFrame([])).toBeNull();
});
