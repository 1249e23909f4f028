/*
 * Runs a whole sound path on hand-held reader and encoder programs, so that a test decides when
 * time passes and when sound comes. Samples enter through read, zeros and filler through tick, and
 * encode answers the bytes that the encoder has taken with ADTS frames, which come back through
 * the listener. The clock and the ticks are moved separately, which lets a test stage a sleep or a
 * reader that runs ahead. The checks rest mostly on the path's counts and the switches it tells
 * of.
 */
import { setImmediate } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { adtsHeaderFor } from '../../shared/sound/adts.ts';
import type { SoundFrame } from '../../shared/sound/soundFormat.ts';
import { createHandProgram, type HandProgram } from '../../../testing/processes/handProgram.ts';
import { createHandTicks } from '../../../testing/handTicks.ts';
import { createSoundPath } from './soundPath.ts';
import { THE_TONE, type SoundSource } from './soundSource.ts';

const MICROPHONE: SoundSource = { kind: 'input', name: 'Microphone' };

/** A sound path on a clock, ticks and programs that the test holds. */
function begin(firstSource: SoundSource | null = MICROPHONE) {
  const ticks = createHandTicks();
  const readers: HandProgram[] = [];
  const encoder = createHandProgram();
  const frames: SoundFrame[] = [];
  const lines: string[] = [];
  const switches: string[] = [];
  let milliseconds = 0;
  // Starting at -1 makes the first encode send one frame more than the whole frames taken: 4096
  // bytes are 2 frames of 2048, and 2 - (-1) = 3 are sent.
  let framesEncoded = -1;
  const path = createSoundPath(
    {
      startReader() {
        const reader = createHandProgram();
        readers.push(reader);
        return reader;
      },
      startEncoder: () => encoder,
    },
    {
      frame: (frame) => frames.push(frame),
      level() {},
      trouble() {},
      mended() {},
      log: (line) => lines.push(line),
      // The number of readers shows the order: a switch told before its new reader is started
      // still finds only the old one.
      switchBegins: () => switches.push(`begins with ${readers.length} readers`),
      switchEnded: (ending, zeros) => switches.push(`${ending} after ${zeros}`),
      readerFailed() {},
      retryWaitIsOver() {},
    },
    {
      ticks,
      firstSource,
      monotonicMilliseconds: () => milliseconds,
      adjournmentSamples: Buffer.alloc(2000, 7),
      keepSamplesIn: null,
    },
  );
  path.start();
  return {
    path,
    lines,
    switches,
    readers,
    given: () => encoder.taken(),
    pass: (time: number) => void (milliseconds += time),
    tick: (times?: number) => ticks.tick(times),
    read: (samples: number) => readers.at(-1)?.give(Buffer.alloc(samples * 2, 1)),
    /** The frames of everything given so far, as an encoder that keeps pace gives them. */
    encode: async () => {
      await setImmediate();
      const frame = Buffer.concat([adtsHeaderFor(1), Buffer.alloc(1)]);
      const framesDue = Math.floor(encoder.taken().length / 2048);
      await encoder.give(
        Buffer.concat(Array.from({ length: framesDue - framesEncoded }, () => frame)),
      );
      framesEncoded = framesDue;
      return frames;
    },
  };
}

test('a switch of input is filled by the clock as the room, without a gap in the frames', async () => {
  const { path, read, pass, tick, encode, switches, lines } = begin();
  path.openGate();
  await read(48_000);
  tick();
  path.readFrom(THE_TONE, true);
  pass(600);
  tick();
  // The officer changes their mind, and then back: that makes one gap.
  path.readFrom({ kind: 'input', name: 'Other' }, true);
  pass(900);
  await read(24_000);
  // The switch lasts 600 + 900 = 1500 ms, which is 72000 samples at 48 to the millisecond. The
  // second readFrom neither ended it nor began another.
  expect(switches).toEqual(['begins with 1 readers', 'byTheNewReadersSamples after 72000']);
  expect(path.counts()).toMatchObject({
    samplesRead: 72_000,
    samplesOfSwitchZeros: 72_000,
    samplesOfFiller: 0,
    samplesGivenToEncoders: 144_000,
    readerRestarts: 2,
  });
  const frames = await encode();
  expect(frames.map(({ number }) => number)).toEqual(frames.map((_, place) => place));
  expect(path.counts().framesOut).toEqual({ room: 140, silence: 0, filler: 0 });
  expect(lines).toContain('the gate opened after 0 samples read');
});

test('a switch across a sleep is held to the ticks, and one that nobody answers ends', async () => {
  const { path, read, pass, tick, switches, lines } = begin();
  await read(48_000);
  tick();
  path.readFrom(null, true);
  pass(300_000);
  tick(2);
  // The clock alone would allow 300 s of zeros, but 2 ticks and the 2 s of leeway hold them to 4
  // s.
  expect(path.counts().samplesOfSwitchZeros).toBe(4 * 48_000);
  expect(lines.filter((line) => line.includes('held to the ticks'))).toHaveLength(1);
  tick(8);
  expect(switches.at(-1)).toBe(`byTheNewReaderGoingDown after ${12 * 48_000}`);
  // The tick that ends a switch gives no filler, as the switch's zeros already cover it. Filler
  // begins with the next tick.
  expect(path.counts().samplesOfFiller).toBe(0);
  tick();
  expect(path.counts().samplesOfFiller).toBe(48_000);
});

test('a change from nothing is no switch, and filler is filler behind an open gate too', async () => {
  const { path, tick, switches, encode } = begin(null);
  tick();
  path.openGate();
  path.readFrom(MICROPHONE, true);
  tick();
  expect(switches).toEqual([]);
  await encode();
  // Two ticks give 96000 samples, which are 93 whole frames of 1024. They count as filler because
  // the path names that origin itself, whatever the gate says.
  expect(path.counts()).toMatchObject({
    samplesOfFiller: 96_000,
    framesOut: { room: 0, silence: 0, filler: 93 },
  });
});

test('the adjournment sound goes on without a microphone', async () => {
  const { path, tick, given } = begin(null);
  path.replaceTheRoom('adjournmentSound');
  tick();
  expect(new Set(given())).toEqual(new Set([0]));
  path.openGate();
  tick();
  await setImmediate();
  // The first 96000 bytes are the second of zeros from behind the closed gate. After them the
  // filler is the adjournment sound, with no reader needed.
  expect(new Set(given().subarray(96_000))).toEqual(new Set([7]));
});

test('an encoder that had nothing to encode is not ended as filler begins', async () => {
  const { read, tick, encode, readers, path } = begin();
  await read(48_000);
  await encode();
  tick();
  // Less than a frame is read, and the microphone is gone.
  await read(100);
  tick();
  await readers[0]?.exit({ code: 1, signal: null });
  // 48100 samples still make 46 whole frames, as 48000 did, so this call has no frame to send and
  // the encoder stays quiet without being at fault.
  await encode();
  tick();
  await encode();
  tick();
  expect(path.counts()).toMatchObject({ samplesOfFiller: 96_000, encoderRestarts: 0 });
});

test.each([
  { what: 'exactly 5 % ahead', shares: [1.05, 1.05, 1.05], restarts: 0 },
  { what: 'ahead in every other window', shares: [1.5, 1, 1.5, 1], restarts: 0 },
  { what: 'ahead in two windows in a row', shares: [1.06, 1.06], restarts: 1 },
])('a reader $what is started again $restarts times', async ({ shares, restarts }) => {
  const { path, read, pass, tick, readers, switches } = begin();
  await read(4800);
  for (const share of shares) {
    pass(10_000);
    await read(480_000 * share);
    tick();
  }
  expect(path.counts().readerRestartsForRunningAhead).toBe(restarts);
  // A restart adds one reader and is told as a switch. Only its beginning is in the list, as the
  // new reader has given no samples that would end it.
  expect([readers.length, switches.length]).toEqual([1 + restarts, restarts]);
});

test('once the stop has begun nothing more is read, and the counts still answer', async () => {
  const { path, read, tick, encode, lines, readers } = begin();
  path.openGate();
  await read(2048);
  const frames = await encode();
  const stopped = path.stop();
  expect(path.stop()).toBe(stopped);
  await stopped;
  await readers[0]?.give(Buffer.alloc(4800));
  tick(3);
  path.readFrom(THE_TONE);
  expect([frames.length, readers.length]).toEqual([2, 1]);
  // The line was written as the stop ended, so bytes counted after it, such as the 4800 given
  // above, would make the two differ.
  expect(lines.at(-1)).toBe(`the sound path stopped: ${JSON.stringify(path.counts())}`);
});
