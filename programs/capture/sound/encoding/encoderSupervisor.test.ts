/*
 * Runs the encoder supervisor against encoders played by hand: the test feeds it sound, gives back
 * frames as the encoder's output, and lets encoders fail, freeze or exit. The supervisor's seconds
 * pass only when a test calls `tick`. Frames handed on land in `frames`, and log lines and
 * troubles together in `said`. Throughout, the first frame out of a new encoder does not reach
 * `frames`, which is why outputs are written as `1 +` the frames that should count.
 */
import { Writable } from 'node:stream';
import { expect, test } from 'vitest';
import type { RunningProgram } from '../../../shared/processes/runningProgram.ts';
import { adtsHeaderFor } from '../../../shared/sound/adts.ts';
import {
  BYTES_IN_A_SAMPLE,
  SAMPLE_RATE,
  SAMPLES_IN_A_FRAME,
  type FrameOrigin,
  type SoundFrame,
} from '../../../shared/sound/soundFormat.ts';
import { createHandProgram, type HandProgram } from '../../../../testing/processes/handProgram.ts';
import { createHandTimers } from '../../../../testing/handTimers.ts';
import { createTroubles } from '../troubles.ts';
import { createEncoderSupervisor } from './encoderSupervisor.ts';

/** Samples that differ from each other, so that it shows which of them an encoder was given. */
function samples(count: number, first = 0): Uint8Array {
  // Two bytes a sample, counting up from `first`, so a later stretch can be asked for by itself.
  // The numbers start over after 65,535.
  const numbers = Uint16Array.from({ length: count }, (_, at) => first + at);
  return new Uint8Array(numbers.buffer);
}

function encoded(frames: number): Uint8Array {
  // A header of 7 bytes and one byte of content make a frame of 8, which the `% 8` below repeats.
  const frame = [...adtsHeaderFor(1), 7];
  return Uint8Array.from({ length: frames * frame.length }, (_, at) => frame[at % 8] ?? 0);
}

function begin(
  startEncoder?: () => RunningProgram,
  { samplesInAPiece = 1, timers = createHandTimers() } = {},
) {
  const encoders: HandProgram[] = [];
  const frames: SoundFrame[] = [];
  const said: string[] = [];
  const supervisor = createEncoderSupervisor(
    startEncoder ??
      (() => {
        const encoder = createHandProgram();
        encoders.push(encoder);
        return { ...encoder, samplesInAPiece };
      }),
    createTroubles({
      // Troubles share the list with the log lines, so a test can check the order of both.
      trouble: (word) => void said.push(`begins: ${word}`),
      mended: (word) => void said.push(`ends: ${word}`),
    }),
    { frame: (frame) => void frames.push(frame), log: (line) => void said.push(line) },
    timers,
  );
  // The first encoder is started here, so it is already there when `begin` returns.
  supervisor.start();
  // The spare program stands in when no encoder has been recorded, as when a test brings its own
  // `startEncoder`. The supervisor does not know it.
  const newest = () => encoders.at(-1) ?? createHandProgram();
  return { supervisor, encoders, newest, frames, said };
}

test('the next encoder is given every sample that had not become a frame', async () => {
  const { supervisor, encoders, newest, frames, said } = begin();
  supervisor.take(samples(25 * SAMPLES_IN_A_FRAME), 'room');
  // Eleven frames come out and ten count, so 15 of the 25 frames' sound is still owed: 15 × 1024 =
  // 15,360 samples.
  await newest().give(encoded(1 + 10));
  await newest().exit({ code: 1, signal: null });

  expect(encoders).toHaveLength(2);
  expect(said).toContain('the encoder ended: exit code 1');
  expect(said).toContain('15360 samples had not become frames and will be given again');
  // The next encoder is first given two frames' sound from before, and what it makes of that is
  // dropped.
  const from = 8 * SAMPLES_IN_A_FRAME;
  expect(newest().taken()).toEqual(Buffer.from(samples(17 * SAMPLES_IN_A_FRAME, from)));
  // This encoder has already exited, and a frame that still comes from it must not be taken for
  // one of the new encoder's.
  await encoders[0]?.give(encoded(1));
  await newest().give(encoded(1 + 2));
  expect(frames).toHaveLength(10);
  await newest().give(encoded(15));
  expect(frames.map(({ number }) => number)).toEqual(Array.from({ length: 25 }, (_, at) => at));
});

test('an encoder that works in pieces is given whole ones, and its frames go on together', async () => {
  const timers = createHandTimers();
  const { supervisor, newest, frames } = begin(undefined, { samplesInAPiece: 4096, timers });
  supervisor.take(samples(4095), 'room');
  expect(newest().taken()).toHaveLength(0);
  // 4095 + 6 make 4101 samples: one whole piece of 4096 is given, and 5 samples wait for the next.
  supervisor.take(samples(6), 'room');
  expect(newest().taken()).toHaveLength(4096 * BYTES_IN_A_SAMPLE);
  await newest().give(encoded(2));
  // Two frames now count, but they are held back to be handed on together once the timers have
  // passed 20.
  await newest().give(encoded(1));
  expect(frames).toHaveLength(0);
  timers.pass(20);
  expect(frames).toHaveLength(2);
  await newest().give(encoded(1));
  // Sound coming in also releases the held frame, without the timers moving.
  supervisor.take(samples(1), 'room');
  expect(frames).toHaveLength(3);

  // Frames that had come from an encoder before it failed are not encoded again.
  await newest().give(encoded(1));
  // The fourth frame was still held at the exit and is handed on all the same. Four frames are
  // 4096 samples, just the piece that was given, so nothing has to be given again.
  await newest().exit({ code: 1, signal: null });
  expect(frames).toHaveLength(4);
  expect(supervisor.counts().samplesGivenAgain).toBe(0);
  const stopped = supervisor.stop(1000);
  // The two frames that lead up to it, and the last few samples.
  expect(newest().taken()).toHaveLength((2048 + 6) * BYTES_IN_A_SAMPLE);
  // The dropped first frame, two for the sound that leads up, and one for the last 6 samples: only
  // that last one is new.
  await newest().give(encoded(1 + 2 + 1));
  await stopped;
  expect(frames).toHaveLength(5);
});

test('an encoder that cannot start is tried on the schedule, and old sound makes way', () => {
  let ticks = 0;
  const startedAt: number[] = [];
  const { supervisor, said } = begin(() => {
    startedAt.push(ticks);
    throw new Error('no such program');
  });
  for (ticks = 1; ticks <= 60; ticks += 1) {
    supervisor.take(samples(SAMPLE_RATE), 'room');
    supervisor.tick();
  }
  // Both starts at 0 happen within `begin`; after them the waits are 1, 2, 5 and then 10 ticks.
  expect(startedAt).toEqual([0, 0, 1, 3, 8, 18, 28, 38, 48, 58]);
  expect(said).not.toContain('begins: encoderNotWorking');
  // The next start is due at tick 68, with a second of sound taken at each tick.
  for (; startedAt.length < 11; ticks += 1) {
    supervisor.take(samples(SAMPLE_RATE), 'room');
    supervisor.tick();
  }
  expect(said.filter((line) => line === 'begins: encoderNotWorking')).toHaveLength(1);
  // 68 seconds waited: 8 of them are 375 frames' time.
  expect(supervisor.counts()).toMatchObject({
    samplesLetGo: 8 * SAMPLE_RATE,
    samplesWaiting: 60 * SAMPLE_RATE,
    encoderRestarts: 10,
  });
});

test('frames after sound that was let go keep their true times', async () => {
  let works = false;
  const encoder = createHandProgram();
  const { supervisor, frames, said } = begin(() => {
    if (!works) throw new Error('not yet');
    return encoder;
  });
  // With the second taken below, 48,001 samples are too many for the 60 s that may wait. Sound
  // goes by whole frames: 46 are 47,104 samples and do not suffice, so 47 go.
  supervisor.take(samples(60 * SAMPLE_RATE + 1), 'room');
  supervisor.tick();
  supervisor.take(samples(SAMPLE_RATE), 'room');
  supervisor.tick();
  works = true;
  supervisor.tick();
  await encoder.give(encoded(1 + 1));
  // One frame's time went at the second start, and 46 more at the third.
  expect(frames).toMatchObject([{ number: 47 }]);
  // The trouble is declared over at a tick, not when the frame arrives.
  supervisor.tick();
  expect(said.slice(-1)).toEqual(['ends: encoderNotWorking']);
});

test.each([
  { what: 'gives nothing from its start', framesGiven: 0, endedAtTick: 10 },
  { what: 'gave frames and stops', framesGiven: 5, endedAtTick: 1 + 2 },
])('an encoder that $what is replaced in time', async ({ framesGiven, endedAtTick }) => {
  const { supervisor, encoders, newest } = begin();
  await newest().give(encoded(framesGiven));
  for (let tick = 1; tick <= endedAtTick; tick += 1) {
    // Checked before each tick, so a replacement that comes too early fails as well as one that is
    // late.
    expect(encoders).toHaveLength(1);
    supervisor.take(samples(SAMPLE_RATE), 'room');
    supervisor.tick();
  }
  expect(encoders).toHaveLength(2);
  expect(encoders[0]?.hasBeenEnded()).toBe(true);
});

test('an encoder that is given nothing is not blamed for it', async () => {
  const { supervisor, encoders, newest } = begin();
  await newest().give(encoded(5));
  // Five ticks would be enough to replace an encoder that gave frames and then stopped while sound
  // kept coming. Here no sound was taken, so none is owed.
  for (let tick = 0; tick < 5; tick += 1) supervisor.tick();
  expect(encoders).toHaveLength(1);
});

test.each([
  { framesATick: 40, isReplaced: true },
  { framesATick: 60, isReplaced: false },
])('one with ten seconds waiting is replaced unless it catches up', async (how) => {
  const programs: HandProgram[] = [];
  const { supervisor } = begin(() => {
    // This encoder never finishes its first write, so everything goes on waiting.
    const standardInput = new Writable({ write() {} });
    const program = { ...createHandProgram(), standardInput };
    programs.push(program);
    return program;
  });
  // Twelve seconds wait from the start, and each tick adds one more, about 47 frames' time. At 40
  // frames a tick the backlog grows; at 60 it shrinks and the encoder is kept, though over ten
  // seconds still wait after the fourth tick.
  supervisor.take(samples(12 * SAMPLE_RATE), 'room');
  for (let tick = 0; tick < 4; tick += 1) {
    supervisor.take(samples(SAMPLE_RATE), 'room');
    await programs[0]?.give(encoded(how.framesATick));
    supervisor.tick();
  }
  expect(programs.length > 1).toBe(how.isReplaced);
});

test('the stop hands on the short last frame, and nothing after it', async () => {
  const { supervisor, newest, frames } = begin();
  supervisor.take(samples(SAMPLES_IN_A_FRAME + 10), 'silence');
  await newest().give(encoded(2));
  const stopped = supervisor.stop(1000);
  // Sound that comes after the stop was asked for is not taken: it shows up neither as waiting nor
  // as lost.
  supervisor.take(samples(10), 'room');
  // Only the 10 samples left over are still owed a frame, so the second of these two is dropped.
  await newest().give(encoded(2));
  await stopped;
  await newest().give(encoded(1));
  expect(frames).toMatchObject([
    { number: 0, from: 'silence' },
    { number: 1, from: 'silence' },
  ]);
  expect(supervisor.counts()).toMatchObject({ samplesLostAtTheStop: 0, samplesWaiting: 0 });
});

test('a frozen encoder holds the stop up no longer than it may', async () => {
  const program = createHandProgram();
  const { supervisor, said } = begin(() => ({
    ...program,
    standardInput: new Writable({ write() {} }),
  }));
  // Less than a frame, and the write does not finish, so the stop cannot get these samples back
  // and must end the program itself.
  supervisor.take(samples(100), 'room');
  await supervisor.stop(20);
  expect(program.hasBeenEnded()).toBe(true);
  expect(said.slice(-2)).toEqual([
    'the encoder had not ended 20 ms after its input was closed and was ended',
    '100 samples had not become frames when the stop was over, and are lost',
  ]);
});

test("a frame is the room's if any of it was, else filler if any was", async () => {
  const { supervisor, newest, frames } = begin();
  const halves: [FrameOrigin, FrameOrigin][] = [
    ['filler', 'room'],
    ['silence', 'filler'],
    ['silence', 'silence'],
  ];
  // Each half is 512 samples, so each pair of origins shares one frame.
  for (const from of halves.flat()) supervisor.take(samples(SAMPLES_IN_A_FRAME / 2), from);
  await newest().give(encoded(1));
  await newest().give(encoded(3));
  expect(frames.map(({ from }) => from)).toEqual(['room', 'filler', 'silence']);
  expect(newest().taken()).toHaveLength(3 * SAMPLES_IN_A_FRAME * BYTES_IN_A_SAMPLE);
});

test('frames of another format and stray bytes are told and counted, and never handed on', async () => {
  const { supervisor, newest, frames, said } = begin();
  supervisor.take(samples(9 * SAMPLES_IN_A_FRAME), 'room');
  // The top two bits of byte 3 are the low bits of the ADTS channel configuration, and 0x80 makes
  // them 2. The length stays right, so it still reads as a whole frame.
  const stereo = Uint8Array.from(encoded(1)).fill(0x80, 3, 4);
  // Four mono frames less the first make the three expected. The stray bytes between do not keep
  // the frames behind them from being found.
  await newest().give(Buffer.concat([encoded(2), stereo, stereo, Buffer.of(1, 2), encoded(2)]));
  expect(frames).toHaveLength(3);
  expect(supervisor.counts()).toMatchObject({ framesOfAnotherFormat: 2, bytesSkipped: 2 });
  // Two stereo frames make one trouble, told once, and it ends at this tick.
  supervisor.tick();
  expect(said.slice(1)).toEqual([
    'skipped 2 bytes from the encoder that were not a frame',
    'begins: encoderGaveAnotherFormat',
    'the encoder gave a frame with channel configuration 2, not mono',
    'ends: encoderGaveAnotherFormat',
  ]);
});
