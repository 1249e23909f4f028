/*
 * Checks the wording and the sums of a broadcast's figures, and the line that sets its sound
 * against the clock. The cases start from one shared set of figures whose counts balance. Those
 * that need a mismatch spread a change over a copy, so the shared object stays as it is and the
 * order of the cases does not matter.
 */
import { expect, test } from 'vitest';
import { figuresInLines, type Figures } from './figures.ts';
import { soundAgainstTheClock, startSoundClock } from './soundClock.ts';

/** Ten frames: four of the room, six of silence, of which the connection missed one. */
const AGREEING: Figures = {
  secondsUnderWay: 2,
  secondsLive: 1,
  sound: {
    samplesRead: 10_000,
    samplesOfFiller: 0,
    samplesOfSwitchZeros: 0,
    samplesGivenToEncoders: 10_000,
    samplesGivenAgain: 0,
    samplesWaiting: 0,
    samplesLetGo: 0,
    samplesLostAtTheStop: 0,
    bytesSkipped: 0,
    framesOfAnotherFormat: 0,
    encoderRestarts: 0,
    framesOut: { room: 4, silence: 6, filler: 0 },
    readerRestarts: 0,
    readerRestartsForRunningAhead: 0,
  },
  recording: {
    parts: [{ fileName: 'part-1.aac', frames: 4, bytes: 700, failed: false }],
    framesNotRecorded: 0,
    bytesWaiting: 0,
  },
  sending: {
    attempts: 1,
    framesSent: 9,
    framesNotSent: 0,
    framesWithNoConnection: 1,
    latestAttempt: {
      framesSent: 9,
      framesNotSent: 0,
      bytesSent: 1000,
      bytesAcknowledged: 1073,
      acknowledgements: 2,
    },
  },
  testFrames: { sent: 0, heldBack: 0 },
  ending: 'stopped, and Wowza answered the stop',
};

test('figures that agree are written with their verdicts', () => {
  // The lines are compared whole and in order, so one changed word fails here. The sums balance:
  // 10 frames of 1024 samples hold 10240, which is 240 more than the 10000 read and so less than
  // one frame too many; 9 frames sent and 1 without a connection make 10.
  expect(figuresInLines(AGREEING)).toEqual([
    'figures: under way 2 s, live 1 s (seconds the process ran)',
    'figures, the sound: 10000 samples read, 0 of filler, 0 of zeros across switches, 0 given to an encoder a second time, 0 let go, 0 lost at the stop; the reader was started again 0 times (0 as its sound ran ahead of the clock) and the encoder 0; 0 bytes from the encoder were not a frame',
    'figures, the frames: 10 from the encoder (4 room, 6 silence, 0 filler), for 10000 samples; every sample is in a frame',
    'figures, the recording: 4 frames in 1 parts (part-1.aac 4 frames 700 bytes); 0 room frames not recorded; every room frame is accounted for',
    'figures, the sending: 1 tries; 9 frames sent, 0 left out because the connection was behind or had gone, 1 came while there was no connection; every frame is accounted for',
    'figures, the last try: 1000 bytes sent; Wowza acknowledged 1073 of them in 2 acknowledgements, 73 more than were sent after the handshake',
    'figures, the end: stopped, and Wowza answered the stop',
  ]);
});

// Each row upsets one verdict. With 9216 samples read, the surplus is 10240 - 9216 = 1024, the
// smallest that is refused. In the row with the failed part the room frames still add up, so the
// failure itself is told.
test.each<[string, Partial<Figures>]>([
  [
    'SAMPLES AND FRAMES DO NOT AGREE: the frames hold 1024 samples more than were due',
    { sound: { ...AGREEING.sound, samplesRead: 9216 } },
  ],
  [
    'ROOM FRAMES ARE NOT ALL ACCOUNTED FOR',
    { recording: { ...AGREEING.recording, framesNotRecorded: 1 } },
  ],
  [
    'ROOM FRAMES IN PARTS THAT FAILED: 4',
    {
      recording: {
        ...AGREEING.recording,
        parts: [{ fileName: 'part-1.aac', frames: 4, bytes: 700, failed: true }],
      },
    },
  ],
  [
    'FRAMES ARE NOT ALL ACCOUNTED FOR: 2 missing',
    { sending: { ...AGREEING.sending, framesSent: 7 } },
  ],
])('%s', (verdict, change) => {
  // The spread is shallow: a change replaces a whole section, so each row has to repeat the rest
  // of the section it alters.
  expect(figuresInLines({ ...AGREEING, ...change }).join('\n')).toContain(verdict);
});

test('the sound is set against the clock from its first samples on', () => {
  const quiet = { ...AGREEING.sound, samplesRead: 0 };
  const clock = startSoundClock(500, AGREEING.sound);
  const later = { ...AGREEING.sound, samplesRead: 10_000 + 48_000, samplesOfSwitchZeros: 12_000 };
  // Without a sample read there is no moment to count from, so no clock is started.
  expect(startSoundClock(500, quiet)).toBeNull();
  // Since the clock's start came 48000 samples read and 12000 of zeros, 60000 in all, which last
  // 1250 ms. The clock ran from 500 to 2000, 1500 ms, hence 250 behind.
  expect(soundAgainstTheClock(clock, 2000, later)).toBe(
    'sound against the clock: 60000 samples, 1.3 s of sound, in 1.5 s by the clock since the input first gave any; the sound is 250 ms behind the clock',
  );
  // At 1750 the clock has run 1250 ms as well, and a difference of zero is worded as ahead.
  expect(soundAgainstTheClock(clock, 1750, later)).toContain('0 ms ahead of the clock');
});
