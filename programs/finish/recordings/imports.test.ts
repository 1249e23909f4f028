import {
  createReadStream,
  mkdirSync,
  readFileSync,
  readdirSync,
  truncateSync,
  writeFileSync,
} from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { realNotesClocks } from '../../recordings/notesClocks.ts';
import { readNotes } from '../../recordings/recordingNotes.ts';
import { recordingId } from '../../recordings/recordingsFolder.ts';
import { temporaryFolder } from '../../../testing/temporaryFolder.ts';
import { createImports, type ImportParts } from './imports.ts';

const AT_CLOCK = Date.UTC(2026, 9, 14, 9, 5, 7);
const COPIED_AT_CLOCK = AT_CLOCK + 90_000;
const MP4 = Buffer.from('\0\0\0 ftypisom');

function importing(picked: Uint8Array | string, changed: Partial<ImportParts> = {}) {
  const runFolder = temporaryFolder();
  const file = join(temporaryFolder(), 'picked.mp4');
  writeFileSync(file, picked);
  const lines: string[] = [];
  const clocks = {
    ...realNotesClocks(''),
    clockMilliseconds: () => COPIED_AT_CLOCK,
    sinceBootMilliseconds: () => 60_000,
  };
  const log = (line: string) => void lines.push(line);
  const imports = createImports({ runFolder, log, clocks, ...changed });
  const recordings = join(runFolder, 'recordings');
  return {
    file,
    lines,
    imports,
    recordings,
    run: (path = file) => imports.importRecording('abc', path, AT_CLOCK),
    refusedFor: async (refused: string, reason: string, path = file) => {
      const answer = await imports.importRecording('abc', path, AT_CLOCK);
      expect(answer).toEqual({ recording: null, refused });
      expect(lines).toEqual([`a recording file was not copied in for abc (${refused}): ${reason}`]);
      expect(imports.ids.size).toBe(0);
    },
  };
}

test('a picked file becomes a stopped recording of no meeting, byte for byte', async () => {
  const picked = Buffer.concat([MP4, Buffer.alloc(300, 'sound')]);
  const idsDuring: string[] = [];
  const { run, imports, recordings, lines } = importing(picked, {
    async *read(path) {
      idsDuring.push(...imports.ids);
      yield* createReadStream(path, { highWaterMark: 5 });
    },
  });
  const id = 'abc-0-20261014T090507Z';
  expect(await run()).toEqual({ recording: id, refused: null });
  expect([idsDuring, imports.ids.size]).toEqual([[id], 0]);
  const folder = join(recordings, id);
  expect(readdirSync(folder).sort()).toEqual(['journal.json', 'recording.mp4']);
  expect(readFileSync(join(folder, 'recording.mp4')).equals(picked)).toBe(true);
  expect(await readNotes(folder)).toMatchObject({
    council: 'abc',
    meetingId: 0,
    sampleRate: 0,
    state: 'stopped',
    stopPressedAtClock: COPIED_AT_CLOCK,
    parts: [],
    lastRanAtClock: COPIED_AT_CLOCK,
    lastRanBootedAtClock: COPIED_AT_CLOCK - 60_000,
    made: 'imported',
  });
  expect(lines).toEqual([
    `finishing ${id}: a recording file of ${picked.length} bytes was copied in for abc, to be sent once its meeting is chosen`,
  ]);
});

test('two imports of one second each have a folder, until a minute of names is taken', async () => {
  const { run, recordings, lines } = importing(MP4);
  const answers = await Promise.all([run(), run()]);
  expect(answers.map(({ refused }) => refused)).toEqual([null, null]);
  expect(readdirSync(recordings)).toEqual(['abc-0-20261014T090507Z', 'abc-0-20261014T090508Z']);
  for (let seconds = 2; seconds < 60; seconds += 1) {
    mkdirSync(join(recordings, recordingId('abc', 0, AT_CLOCK + seconds * 1000)));
  }
  expect(await run()).toEqual({ recording: null, refused: 'notCopied' });
  expect(lines.at(-1)).toContain("no folder could be made: 60 seconds' names were taken");
  expect(readdirSync(recordings)).toHaveLength(60);
});

test.each([
  ['\0\0\0 FTYPisom', 'notAnMp4', 'its bytes 4 to 7 are not "ftyp"'],
  ['\0\0\0 fty', 'notAnMp4', 'it is too short to be an MP4 or M4A file'],
])('%j is refused, and leaves no folder', async (picked, refused, reason) => {
  const { refusedFor, recordings } = importing(picked);
  await refusedFor(refused, reason);
  expect(readdirSync(recordings)).toEqual([]);
});

test('a file over 2 GiB, or none at all, is refused before anything is made', async () => {
  const tooBig = importing(MP4);
  truncateSync(tooBig.file, 2 ** 31 + 1);
  await tooBig.refusedFor('tooBig', 'it is 2147483649 bytes');
  const notAFile = importing(MP4);
  await notAFile.refusedFor('notCopied', 'it is not a file that can be read', temporaryFolder());
  expect(() => readdirSync(tooBig.recordings)).toThrow('ENOENT');
});

test('64 MiB stay free beside a copy', async () => {
  const free = 67_108_864 + MP4.length;
  const { run } = importing(MP4, { freeBytes: async () => free });
  expect((await run()).refused).toBeNull();
  const { refusedFor, recordings } = importing(MP4, { freeBytes: async () => free - 1 });
  await refusedFor(
    'noRoom',
    `this device has ${free - 1} bytes free, and keeps 67108864 beside a copy`,
  );
  expect(readdirSync(recordings)).toEqual([]);
});

test('a file that stops being read part way leaves no folder', async () => {
  const { refusedFor, recordings } = importing(MP4, {
    async *read() {
      yield MP4;
      throw new Error('EIO: the stick was pulled out');
    },
  });
  await refusedFor('notCopied', 'EIO: the stick was pulled out');
  expect(readdirSync(recordings)).toEqual([]);
});
