/*
 * Builds tiny MP4 files box by box and compares what `playsToItsEnd` says of each with the words
 * expected. The builders nest: numbers go into tables, tables into a track, and tracks into the
 * index of a file. `saidOf` writes the bytes to disk and turns the outcome into a string, so one
 * table of cases covers both whole and refused files. The sound itself is zeros, since only
 * lengths and places matter here.
 */
import { truncateSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../../../testing/temporaryFolder.ts';
import { playsToItsEnd } from './mp4Check.ts';

const letters = (text: string) => Buffer.from(text, 'latin1');
/**
 * MP4 stores its numbers with the highest byte first, here in four bytes each.
 */
const numbers = (...values: number[]) =>
  Buffer.concat(
    values.map((value) => {
      const bytes = Buffer.alloc(4);
      bytes.writeUInt32BE(value);
      return bytes;
    }),
  );
/**
 * The length at the start of a box counts its own 8 bytes of length and type too.
 */
const box = (type: string, ...contents: Buffer[]) => {
  const inside = Buffer.concat(contents);
  return Buffer.concat([numbers(8 + inside.length), letters(type), inside]);
};
/**
 * A length of 1 means that the real one follows the type in 8 bytes. It is given by the caller and
 * not measured, so a box can claim more or less than it holds.
 */
const longBox = (type: string, length: number, ...contents: Buffer[]) =>
  Buffer.concat([numbers(1), letters(type), numbers(0, length), ...contents]);

/**
 * 12 bytes long, so with the 8 bytes that open `mdat` the sound starts at byte 20.
 */
const FTYP = box('ftyp', letters('isom'));
/** The sound of every file here begins at this byte. */
const SOUND_AT = FTYP.length + 8;

/**
 * The second 0 says that the frames share no length, so one is listed for each.
 */
const stsz = (...lengths: number[]) => box('stsz', numbers(0, 0, lengths.length, ...lengths));
const stco = (...places: number[]) => box('stco', numbers(0, places.length, ...places));
const co64 = (place: number) => box('co64', numbers(0, 1, 0, place));
/**
 * An entry holds from its run until the next entry's: `[1, 2], [2, 1]` gives run 1 two frames and
 * each later run one.
 */
const stsc = (...entries: [run: number, frames: number][]) =>
  box('stsc', numbers(0, entries.length, ...entries.flatMap((entry) => [...entry, 1])));
const track = (handler: string, ...tables: Buffer[]) =>
  box(
    'trak',
    box('mdia', box('hdlr', numbers(0, 0), letters(handler)), box('minf', box('stbl', ...tables))),
  );
const sound = (...tables: Buffer[]) => track('soun', ...tables);
/**
 * The index comes after the sound, so its size never shifts the places it names, and a cut at the
 * end of the file hits the index first.
 */
const file = (soundBytes: number, ...tracks: Buffer[]) =>
  Buffer.concat([FTYP, box('mdat', Buffer.alloc(soundBytes)), box('moov', ...tracks)]);

/** What the check says of a file into which 3 frames of 60 bytes together were joined. */
async function saidOf(bytes: Buffer, frames = 3, fileSize = bytes.length): Promise<string> {
  const path = join(temporaryFolder(), 'recording.mp4');
  writeFileSync(path, bytes);
  // Can also lengthen the file with zeros, so that a huge one need not be held in memory.
  truncateSync(path, fileSize);
  try {
    await playsToItsEnd(path, frames, 60);
    return 'whole';
  } catch (error) {
    // An error of another kind fails the test here instead of passing for a refusal.
    expect(error).toMatchObject({ name: 'NotWhole' });
    return String(error).replace('NotWhole: the joined file does not play to its end: ', '');
  }
}

/**
 * Run 1 holds the frames of 10 and 20 bytes, so run 2 starts 30 bytes on with the last 30.
 */
const TABLES = [stsz(10, 20, 30), stco(SOUND_AT, SOUND_AT + 30), stsc([1, 2], [2, 1])];
const WHOLE = file(60, sound(...TABLES));
/**
 * One run of 60 bytes from byte 300 ends at 360: a file of 360 bytes just holds it, and one of 359
 * doesn't.
 */
const FIRST_THE_INDEX = box('moov', sound(stsz(10, 20, 30), stco(300), stsc([1, 3])));
const restOf = (bytes: Buffer, length: number) =>
  box('mdat', Buffer.alloc(length - bytes.length - 8));

test.each<[string, Buffer, string]>([
  ['two runs', WHOLE, 'whole'],
  ['a video before the sound', file(60, track('vide'), sound(...TABLES)), 'whole'],
  ['a shared length', file(60, sound(box('stsz', numbers(0, 20, 3)), ...TABLES.slice(1))), 'whole'],
  [
    'long places, which count before short ones',
    file(60, sound(stsz(10, 20, 30), stco(9999), co64(SOUND_AT), stsc([1, 3]))),
    'whole',
  ],
  [
    'a last box that runs to the end',
    Buffer.concat([FTYP, box('mdat', Buffer.alloc(60)), numbers(0), WHOLE.subarray(SOUND_AT + 64)]),
    'whole',
  ],
  [
    'a run up to the last byte',
    Buffer.concat([FIRST_THE_INDEX, restOf(FIRST_THE_INDEX, 360)]),
    'whole',
  ],
  [
    'a run one byte past it',
    Buffer.concat([FIRST_THE_INDEX, restOf(FIRST_THE_INDEX, 359)]),
    'frames indexed up to byte 360 of a file of 359',
  ],
  ['nothing', Buffer.alloc(0), 'it has no index'],
  ['no index', WHOLE.subarray(0, SOUND_AT + 60), 'it has no index'],
  ['sound cut short', WHOLE.subarray(0, SOUND_AT + 59), 'it has no index'],
  ['one byte cut off', WHOLE.subarray(0, -1), 'its index is cut short'],
  ['a box too short', longBox('free', 8), 'it holds a box 8 bytes long, which no box is'],
  ['no sound', file(60, track('vide', ...TABLES)), 'its index names no sound'],
  ['no table of places', file(60, sound(stsz(10, 20, 30))), 'its index has no stco'],
  [
    'a box past its own',
    file(60, Buffer.concat([numbers(99), letters('trak')])),
    'a box in its index runs past the box that holds it',
  ],
  [
    'a table cut short',
    file(60, sound(box('stsz', numbers(0, 0, 3, 10, 20)), ...TABLES.slice(1))),
    'a table in its index is cut short',
  ],
  [
    'a frame too few',
    file(60, sound(stsz(30, 30), ...TABLES.slice(1))),
    'it indexes 2 frames where 3 were joined',
  ],
  [
    'a byte too few',
    file(60, sound(stsz(10, 20, 29), ...TABLES.slice(1))),
    'its frames come to 59 bytes where 60 were joined',
  ],
  [
    'more entries than runs',
    file(60, sound(stsz(10, 20, 30), stco(SOUND_AT), stsc([1, 2], [2, 1]))),
    'its index claims 1 runs of frames, described 2 ways',
  ],
  [
    'runs of too many frames',
    file(60, sound(stsz(10, 20, 30), stco(SOUND_AT, SOUND_AT), stsc([1, 2]))),
    'its runs hold more frames than it indexes',
  ],
  [
    'runs of too few',
    file(60, sound(stsz(10, 20, 30), stco(SOUND_AT, SOUND_AT), stsc([1, 1]))),
    'its runs hold 2 frames of the 3 it indexes',
  ],
])('%s', async (_what, bytes, said) => {
  expect(await saidOf(bytes)).toBe(said);
});

test('what no recording has is refused before it is read', async () => {
  const largest = 2 ** 28;
  const index = longBox('moov', largest + 1);
  expect(await saidOf(index, 3, largest + 1)).toMatch(`its index is ${largest + 1} bytes`);

  // The table holds no lengths at all, yet the refusal names the count, so that is looked at
  // first. The same count is expected of the file, or it would be refused for a mismatch.
  const bytes = file(60, sound(box('stsz', numbers(0, 0, 100_000_001))));
  expect(await saidOf(bytes, 100_000_001)).toMatch('it indexes 100000001 frames');
});

test('a file that cannot be read is not refused', async () => {
  const path = join(temporaryFolder(), 'recording.mp4');
  // The error keeps its own code. `checkTheJoinedFile` sets a file aside only for `NotWhole`, so a
  // failed read leaves it in place.
  await expect(playsToItsEnd(path, 1, 1)).rejects.toMatchObject({ code: 'ENOENT' });
});
