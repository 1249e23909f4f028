/*
 * Drives the recorder with made-up frames, then compares the part files, the messages to the
 * listener and the counts with what should have come of them. Each frame's sound is filled with
 * its number, so that a part file can be read back as a list of frame numbers. Time moves by hand:
 * syncs and new tries come when a test ticks. Disk trouble is staged by overriding single calls of
 * the file system, while the others still reach a temporary folder. Frames are taken before their
 * bytes are written, so a test waits for a count, a message or stop() before it reads the files.
 */
import { execFileSync } from 'node:child_process';
import { closeSync, existsSync, openSync, readFileSync, readdirSync, writeFileSync } from 'node:fs';
import { stat } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { isMarkedThatSoundIsMissing } from '../../recordings/markers.ts';
import { readAdtsFrames } from '../../shared/sound/adts.ts';
import type { FrameOrigin, SoundFrame } from '../../shared/sound/soundFormat.ts';
import { createHandTicks } from '../../../testing/handTicks.ts';
import { temporaryFolder } from '../../../testing/temporaryFolder.ts';
import { until } from '../../../testing/until.ts';
import { realFileSystem, type RecorderFileSystem } from './partFile.ts';
import { createRecorder, RECORDER_BYTES_THAT_MAY_WAIT, TICKS_BETWEEN_SYNCS } from './recorder.ts';

/**
 * The fill keeps only the low byte of the number, so frames can be told apart up to 255: frame 257
 * would read back as 1. A frame of 0 bytes reads back as undefined.
 */
function frame(number: number, from: FrameOrigin = 'room', bytes = 200): SoundFrame {
  return { number, from, sound: new Uint8Array(bytes).fill(number) };
}

/** A recorder on ticks of the test's own, and everything that it told. */
function recorderIn(
  folder: string,
  options: { firstPartNumber?: number; fileSystem?: Partial<RecorderFileSystem> } = {},
) {
  const ticks = createHandTicks();
  const told: string[] = [];
  const log: string[] = [];
  // The clock stands at 5000, which ends up in names such as part-3.aac.stray-5000. Where a test
  // gives no firstPartNumber, the recorder does not look through the folder, and frames are taken
  // at once.
  const recorder = createRecorder(
    folder,
    {
      trouble: (word) => void told.push(`trouble: ${word}`),
      mended: (word) => void told.push(`mended: ${word}`),
      log: (line) => void log.push(line),
      partBegun: (fileName, frameNumber) => void told.push(`${fileName} from ${frameNumber}`),
      partSentToWowza: (fileName) => void told.push(`${fileName} sent`),
    },
    { ticks, clockMilliseconds: () => 5000, ...options },
  );
  return { recorder, ticks, told, log };
}

/** The numbers of the frames in a part file, which must hold nothing else. */
function framesIn(folder: string, fileName: string): (number | undefined)[] {
  const read = readAdtsFrames(readFileSync(join(folder, fileName)));
  expect(read).toMatchObject({ bytesSkipped: 0, bytesLeftOver: 0, headersOfAnotherFormat: [] });
  return read.frames.map((sound) => sound[0]);
}

test('a part holds one unbroken stretch of the room, and nothing else', async () => {
  const folder = temporaryFolder();
  const { recorder, told } = recorderIn(folder);
  // No part is open yet, so this must neither make a file nor use up a part number.
  recorder.endThePart();
  recorder.frame(frame(9, 'silence'));
  recorder.frame(frame(10), false);
  recorder.frame(frame(11), true);
  recorder.frame(frame(12), true);
  // The filler becomes the last frame seen, so 14 begins a new part although no number is missing.
  // 16 begins another because 15 never came.
  recorder.frame(frame(13, 'filler'));
  recorder.frame(frame(14));
  recorder.frame(frame(16));
  recorder.endThePart();
  // 17 does follow 16, but the part was ended, so a new one begins all the same.
  recorder.frame(frame(17));
  const stopped = recorder.stop();
  // Frames are refused from the call of stop() on, not from its end, and 18 is not counted as lost
  // either.
  recorder.frame(frame(18));
  expect(recorder.stop()).toBe(stopped);
  await stopped;

  expect(readdirSync(folder)).toHaveLength(4);
  expect(framesIn(folder, 'part-1.aac')).toEqual([10, 11, 12]);
  expect(framesIn(folder, 'part-2.aac')).toEqual([14]);
  expect(framesIn(folder, 'part-3.aac')).toEqual([16]);
  expect(framesIn(folder, 'part-4.aac')).toEqual([17]);
  // Part 1 is told as sent at frame 11, since 10 did not go to Wowza, and 12 does not tell it
  // again.
  expect(told).toEqual([
    'part-1.aac from 10',
    'part-1.aac sent',
    'part-2.aac from 14',
    'part-3.aac from 16',
    'part-4.aac from 17',
  ]);
  expect(recorder.counts()).toMatchObject({ framesNotRecorded: 0, bytesWaiting: 0 });
  // Each frame is 200 bytes of sound behind a header of 7.
  expect(recorder.counts().parts[0]).toEqual({
    fileName: 'part-1.aac',
    frames: 3,
    bytes: 3 * 207,
    failed: false,
  });
});

test('files that bear the names of parts to come are moved aside, and frames wait for that', async () => {
  const folder = temporaryFolder();
  // With parts to come from 3 on, part-2.aac is below the range and part-04.aac is no name that a
  // part can get, so both stay. PART-4.AAC has to go, as some disks would take it for part-4.aac.
  // The last name is already a stray's, which forces part-3.aac on to the ending -2.
  const names = ['part-2.aac', 'part-3.aac', 'PART-4.AAC', 'part-04.aac', 'part-3.aac.stray-5000'];
  for (const name of names) writeFileSync(join(folder, name), name);
  const { recorder } = recorderIn(folder, { firstPartNumber: 3 });
  // The look through the folder is still under way here, so both frames and the end between them
  // are held and replayed in order. If the end were not held too, 1 and 2 would share a part.
  recorder.frame(frame(1));
  recorder.endThePart();
  recorder.frame(frame(2));
  await recorder.stop();

  expect(framesIn(folder, 'part-3.aac')).toEqual([1]);
  expect(framesIn(folder, 'part-4.aac')).toEqual([2]);
  const others = readdirSync(folder).filter((name) => !/^part-[34]\.aac$/.test(name));
  expect(others.sort()).toEqual([
    'PART-4.AAC.stray-5000',
    'part-04.aac',
    'part-2.aac',
    'part-3.aac.stray-5000',
    'part-3.aac.stray-5000-2',
  ]);
  expect(readFileSync(join(folder, 'part-3.aac.stray-5000-2'), 'utf8')).toBe('part-3.aac');
});

test('nothing is recorded while a stray cannot be moved, and it is tried again at every sync', async () => {
  const folder = temporaryFolder();
  writeFileSync(join(folder, 'part-1.aac'), 'a recording');
  let refuses = true;
  const { recorder, ticks, told, log } = recorderIn(folder, {
    firstPartNumber: 1,
    fileSystem: {
      async rename(from, to) {
        if (refuses) throw new Error('not now');
        await realFileSystem.rename(from, to);
      },
    },
  });
  recorder.frame(frame(1));
  // The frame is held during the look and counted as lost only when the look has failed, so this
  // count shows that the look is over.
  await until('the look to end', () => recorder.counts().framesNotRecorded === 1);
  ticks.tick(TICKS_BETWEEN_SYNCS);
  recorder.frame(frame(2));
  await until('the second look to end', () => recorder.counts().framesNotRecorded === 2);
  refuses = false;
  ticks.tick(TICKS_BETWEEN_SYNCS);
  // The tick has just begun a third look, which now succeeds. stop() waits for that look before it
  // closes the parts, so the held frame still gets its file.
  recorder.frame(frame(3));
  await recorder.stop();

  expect(framesIn(folder, 'part-1.aac')).toEqual([3]);
  expect(told).toEqual([
    'trouble: recordingCannotBeWritten',
    'part-1.aac from 3',
    'mended: recordingCannotBeWritten',
  ]);
  // Two looks failed on the same file, but an obstacle is logged only the first time.
  expect(log.filter((line) => line.includes('could not be moved aside'))).toHaveLength(1);
});

test.each([true, false])(
  'a full disk costs only the frames until there is room again, and it is marked that Wowza got them: %s',
  async (sentToWowza) => {
    const folder = temporaryFolder();
    let room = 500;
    const { recorder, ticks, told } = recorderIn(folder, {
      fileSystem: {
        async createNew(path) {
          const file = await realFileSystem.createNew(path);
          return {
            ...file,
            async append(bytes) {
              // A full disk writes what fits, and fails with the rest.
              await file.append(bytes.subarray(0, room));
              room -= bytes.length;
              if (room < 0) throw new Error('ENOSPC: no space left on device, write');
            },
          };
        },
      },
    });
    const isFailed = (part: number) => () => recorder.counts().parts[part]?.failed === true;
    // All three frames are queued before the file is open, so they go out as one append of 3 * 207
    // = 621 bytes into a room of 500. The append fails as a whole: all three count as lost,
    // although 500 bytes did reach the file.
    recorder.frame(frame(1), sentToWowza);
    recorder.frame(frame(2), sentToWowza);
    recorder.frame(frame(3), sentToWowza);
    await until('the disk to be full', isFailed(0));
    // No sync has come since the failure, so this frame is lost without a new part being tried.
    recorder.frame(frame(4), sentToWowza);
    // The failed append left room at -121, and subarray counts a negative end from the back: 86 of
    // the next 207 bytes would be written. At 0, none are.
    room = 0;
    ticks.tick(TICKS_BETWEEN_SYNCS);
    recorder.frame(frame(5), sentToWowza);
    await until('the disk to be full still', isFailed(1));
    recorder.frame(frame(6), sentToWowza);
    room = 100_000;
    ticks.tick(TICKS_BETWEEN_SYNCS);
    recorder.frame(frame(7), sentToWowza);
    await until('the recording to go on', () => told.at(-1)?.startsWith('mended') === true);
    await recorder.stop();

    const { parts, framesNotRecorded } = recorder.counts();
    expect(parts.map(({ frames, failed }) => ({ frames, failed }))).toEqual([
      { frames: 0, failed: true },
      { frames: 0, failed: true },
      { frames: 1, failed: false },
    ]);
    // Frames 1 to 3 went with the first part and 5 with the second; 4 and 6 came while the
    // recorder waited to try again.
    expect(framesNotRecorded).toBe(6);
    // Lost sound is marked only if Wowza got it live, so the run with false must leave no mark.
    expect(await isMarkedThatSoundIsMissing(folder)).toBe(sentToWowza);
    expect(framesIn(folder, 'part-3.aac')).toEqual([7]);
    expect(told.filter((line) => !line.startsWith('part'))).toEqual([
      'trouble: recordingCannotBeWritten',
      'mended: recordingCannotBeWritten',
    ]);
  },
);

test.skipIf(process.platform === 'win32')(
  'a mark that the disk never takes leaves the rest of the file work its threads',
  async () => {
    const folder = temporaryFolder();
    const mark = join(folder, 'sound-missing');
    // Opening a pipe to write to it waits until somebody reads.
    execFileSync('mkfifo', [mark]);
    const { recorder, ticks } = recorderIn(folder, {
      fileSystem: { createNew: () => Promise.reject(new Error('the disk is gone')) },
    });
    recorder.frame(frame(1), true);
    await until('the loss', () => recorder.counts().framesNotRecorded === 1);
    // The first try at the mark hangs on the pipe, and each of the eight syncs asks for it again.
    // They must all share that one try: Node's file work has four threads by default, and if every
    // request took its own, the look at the folder would never get one.
    ticks.tick(8 * TICKS_BETWEEN_SYNCS);
    let isDone = false;
    const looked = stat(folder).then(() => (isDone = true));
    try {
      await until('a look at the folder', () => isDone, 2000);
    } finally {
      // This open runs on the main thread, so it works even if all the others hang. It gives the
      // pipe its reader, which lets the mark go through; stop() waits for the mark, so the reader
      // is closed only after it.
      const reader = openSync(mark, 'r+');
      await looked;
      await recorder.stop();
      closeSync(reader);
    }
  },
);

test('a disk that falls behind loses nothing', async () => {
  const folder = temporaryFolder();
  const disk = Promise.withResolvers<void>();
  const { recorder, told } = recorderIn(folder, {
    fileSystem: {
      async createNew(path) {
        await disk.promise;
        return realFileSystem.createNew(path);
      },
    },
  });
  // A frame of 1017 bytes makes 1024 with its header, so 1024 frames fill the limit of 1,048,576
  // exactly. That much is still allowed.
  const frames = RECORDER_BYTES_THAT_MAY_WAIT / 1024;
  for (let number = 1; number <= frames; number += 1) recorder.frame(frame(number, 'room', 1017));
  expect(recorder.counts().bytesWaiting).toBe(RECORDER_BYTES_THAT_MAY_WAIT);
  expect(told).toEqual(['part-1.aac from 1']);
  // Even without sound a frame adds its header of 7 bytes, which is enough to pass the limit.
  recorder.frame(frame(frames + 1, 'room', 0));
  expect(told.at(-1)).toBe('trouble: recorderFallingBehind');
  disk.resolve();
  await recorder.stop();
  expect(told.at(-1)).toBe('mended: recorderFallingBehind');
  // Only the count is compared, as numbers above 255 do not survive in one byte.
  expect(framesIn(folder, 'part-1.aac')).toHaveLength(frames + 1);
});

test('a recording that is there already is neither replaced nor added to', async () => {
  const folder = temporaryFolder();
  writeFileSync(join(folder, 'part-1.aac'), 'a recording');
  const { recorder, log } = recorderIn(folder);
  // Nothing has moved the old file aside, so the part's own file is refused when it is opened. The
  // failure itself begins no further part.
  recorder.frame(frame(1));
  await recorder.stop();
  expect(readFileSync(join(folder, 'part-1.aac'), 'utf8')).toBe('a recording');
  expect(log.join('\n')).toContain('part-1.aac could not be written: EEXIST');
  expect(existsSync(join(folder, 'part-2.aac'))).toBe(false);
});

test.each([0, 1.5])('a first part numbered %d is a mistake', (firstPartNumber) => {
  // The number is checked before the folder or the ticks are used, so no temporary folder is
  // needed.
  expect(() => recorderIn('', { firstPartNumber })).toThrow(
    `a recorder's first part must be numbered from 1 up, not ${firstPartNumber}`,
  );
});
