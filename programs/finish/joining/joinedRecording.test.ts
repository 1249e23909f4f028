/*
 * Joins a recording made of small files in a temporary folder and looks at what is left: the
 * files, the notes of the finish, the calls told and the log. `aRecording` builds a new recording
 * for each case, and its `joinWith` lets a test swap in one spoilt piece, such as an ffmpeg that
 * fails, a check that refuses or a file system that is busy. The later tests follow a file that is
 * refused, a part that has gone and the order in which file and folder are flushed. The log's note
 * on folders is given once for the whole module, so the last test depends on the order of its own
 * calls.
 */
import {
  appendFileSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { open, rename } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { expect, test } from 'vitest';
import { addPart } from '../../recordings/noteOperations.ts';
import { realNotesClocks } from '../../recordings/notesClocks.ts';
import { adtsHeaderFor } from '../../shared/sound/adts.ts';
import { FFMPEG } from '../../../testing/sound/decodedSound.ts';
import { newNotes } from '../../../testing/newNotes.ts';
import { standInFfmpeg } from '../../../testing/processes/standInFfmpeg.ts';
import { temporaryFolder } from '../../../testing/temporaryFolder.ts';
import { changeTheFinishingFile, readFinishingFile } from '../notes/finishingFile.ts';
import { NotWhole, PartGone, RefusedAndNotSetAside } from './joinFailures.ts';
import {
  checkTheJoinedFile,
  joinUnlessJoined,
  saysTheCheckRefused,
  saysWhatWasJoined,
  type JoinedFileSystem,
  type JoinParts,
} from './joinedRecording.ts';

/** What the encoder gives for silence: sound enough for any program that doesn't decode it. */
const FRAME = Buffer.from([...adtsHeaderFor(4), 0x01, 0x18, 0x20, 0x07]);

/** Two parts of 100 frames, the second begun 5 s after the first. */
function aRecording() {
  // The parts lie in one folder and the silent frame in another, so that `files` lists only what
  // the join itself leaves beside the parts.
  const folder = temporaryFolder();
  const runFolder = temporaryFolder();
  writeFileSync(join(runFolder, 'silent-frame-48000.aac'), FRAME);
  const notes = newNotes();
  for (const number of [1, 2]) {
    writeFileSync(join(folder, `part-${number}.aac`), Buffer.alloc(100 * FRAME.length, FRAME));
    // The process clock gives 5000 for the first part and 10000 for the second. At 48000 Hz, 5 s
    // are 234.375 frames, so the second part is due at frame 234. The first ends at frame 100,
    // which leaves 134 frames of silence and 334 in all.
    const clocks = { ...realNotesClocks('a'), processMilliseconds: () => number * 5000 };
    addPart(notes, `part-${number}.aac`, clocks, true);
  }
  const lines: string[] = [];
  const told: string[] = [];
  const parts: JoinParts = { runFolder, ffmpegPath: FFMPEG, log: (line) => void lines.push(line) };
  return {
    folder,
    notes,
    parts,
    lines,
    told,
    // What is `changed` wins over the usual parts, and whatever isn't named stays real, the check
    // included.
    joinWith: (changed: Partial<JoinParts> = {}) =>
      joinUnlessJoined(
        folder,
        notes,
        { ...parts, ...changed },
        {
          began: () => void told.push('began'),
          ended: (failed) => void told.push(failed ? 'failed' : 'ended'),
        },
      ),
    /** The names of the files beside the parts. */
    files: () => readdirSync(folder).filter((name) => !name.startsWith('part-')),
  };
}

/**
 * Stands in for the check. As it rejects with `NotWhole`, the join takes the path that sets the
 * file aside instead of the one that counts a try.
 */
const refuses = () => Promise.reject(new NotWhole('it is odd'));

test('a recording is joined once, and earlier failures are forgotten', async () => {
  const { folder, notes, parts, told, joinWith, files } = aRecording();
  // Nine bytes are less than a whole frame, so the part still counts 100 frames and these bytes
  // turn up only as left unread.
  appendFileSync(join(folder, 'part-2.aac'), FRAME.subarray(0, 9));
  await changeTheFinishingFile(folder, (record) => {
    Object.assign(record, { joinFailed: 'x', joinFailedForGood: false, joinsTried: 2 });
  });
  const joined = await joinWith();
  expect(saysWhatWasJoined('abc', joined ?? expect.fail())).toBe(
    'joined abc: 334 frames, 7 s, of which 134 frames are silence filling holes; 0 holes not ' +
      'filled; 9 bytes at the ends of parts left unread; 0 parts recorded after the capture was ' +
      'lost left out',
  );
  // `toEqual` fails on a key too many, so this also shows that all three keys of the earlier
  // failure were deleted. 334 frames of 1024 samples last 7125.33 ms, which is cut to 7125.
  expect(await readFinishingFile(folder)).toEqual({
    version: 1,
    joinedMilliseconds: 7125,
    joinedSilentFrames: 134,
  });
  expect(files()).toEqual(['finishing.json', 'recording.mp4']);
  await checkTheJoinedFile(folder, notes, parts);
  // The joined file is looked for before ffmpeg is, so a missing ffmpeg does no harm here. Nothing
  // is told either, which is why `told` still holds a single pair.
  expect(await joinWith({ ffmpegPath: null })).toBeNull();
  expect(told).toEqual(['began', 'ended']);
});

/**
 * Neither key may be in the file: a fault of the computer must not use up one of the three tries.
 */
const NOT_A_TRY = {};
const FIRST_TRY = { joinsTried: 1, joinFailedForGood: false };
/**
 * No sound and a wrong rate come out the same however often the join is tried, so the first try is
 * already the last.
 */
const LAST_TRY = { joinsTried: 1, joinFailedForGood: true };

// Each row gives its name, a function that spoils the recording, the reason expected, what is told
// at the end and which keys about tries are noted. The function may change the folder or the notes
// in place, or return other parts for the join. Too little disk space is told as `ended` and not
// as `failed`, though the join still rejects and its reason is noted.
test.each<
  [
    string,
    (recording: ReturnType<typeof aRecording>) => Partial<JoinParts>,
    RegExp,
    'ended' | 'failed',
    Record<string, unknown>,
  ]
>([
  [
    'no ffmpeg',
    () => ({ ffmpegPath: null }),
    /^the app's ffmpeg could not be started: no ffmpeg was found for the app$/,
    'failed',
    NOT_A_TRY,
  ],
  [
    'an ffmpeg that cannot be run',
    () => ({ ffmpegPath: '/nowhere/ffmpeg' }),
    /^the app's ffmpeg could not be started: .*ENOENT/,
    'failed',
    NOT_A_TRY,
  ],
  [
    'an ffmpeg that fails without a word',
    () => ({ ffmpegPath: standInFfmpeg('exit 3') }),
    /^ffmpeg did not join the recording: exit code 3$/,
    'failed',
    FIRST_TRY,
  ],
  [
    'an ffmpeg that says why',
    () => ({ ffmpegPath: standInFfmpeg('echo one >&2; echo two >&2; exit 1') }),
    /^ffmpeg did not join the recording: exit code 1: one \/ two$/,
    'failed',
    FIRST_TRY,
  ],
  [
    'an ffmpeg that is stuck',
    () => ({
      ffmpegPath: standInFfmpeg('exec sleep 60'),
      joinOptions: { ffmpegMayTakeMilliseconds: 50 },
    }),
    /: it had not finished after 50 ms, and was ended$/,
    'failed',
    FIRST_TRY,
  ],
  [
    'a disk that fills while ffmpeg writes',
    () => ({ ffmpegPath: standInFfmpeg('echo "x: No space left on device" >&2; exit 1') }),
    /^the computer has room for \d+ bytes and joining needs 69544$/,
    'ended',
    NOT_A_TRY,
  ],
  [
    'one free byte too few',
    () => ({ joinOptions: { freeBytes: async () => 73_217 } }),
    /^the computer has room for 73217 bytes and joining needs 73218$/,
    'ended',
    NOT_A_TRY,
  ],
  [
    'a part that grows meanwhile',
    ({ folder }) => ({
      joinOptions: {
        // The free space is asked for after the frames were counted and before they are copied,
        // which makes it the moment to let the part grow. `Infinity` then lets the join go on as
        // far as the copy.
        async freeBytes() {
          appendFileSync(join(folder, 'part-2.aac'), FRAME);
          return Infinity;
        },
      },
    }),
    /^part-2.aac held 100 frames when the join was planned and 101 when it was copied$/,
    'failed',
    FIRST_TRY,
  ],
  [
    'no sound',
    ({ folder }) => {
      // The notes still name both parts, so the plan is made with no frames for either.
      for (const number of [1, 2]) rmSync(join(folder, `part-${number}.aac`));
      return {};
    },
    /^the recording holds no sound$/,
    'failed',
    LAST_TRY,
  ],
  [
    'another rate',
    ({ notes }) => {
      notes.sampleRate = 44_100;
      return {};
    },
    /^the recording's notes give a sample rate of 44100 Hz, and a computer records at 48000 Hz only$/,
    'failed',
    LAST_TRY,
  ],
])('a join that fails for %s leaves its reason only', async (_what, spoil, said, told, tried) => {
  // `spoil` runs before `joinWith` starts, so the join sees the changed folder and notes from its
  // first step.
  const recording = aRecording();
  await expect(recording.joinWith(spoil(recording))).rejects.toThrow(said);
  expect(recording.told).toEqual(['began', told]);
  // A half-written joined file would show up here: a failed join has to clear it away.
  expect(recording.files()).toEqual(['finishing.json']);
  const joinFailed: unknown = expect.stringMatching(said);
  expect(await readFinishingFile(recording.folder)).toEqual({ version: 1, joinFailed, ...tried });
});

test('the third failed try is the last, and only whole numbers count as tries', async () => {
  const { folder, joinWith } = aRecording();
  // 2.5 is no whole number, so it is read as no tries at all and the first failure below notes 1,
  // not 3.5.
  await changeTheFinishingFile(folder, (record) => void (record['joinsTried'] = 2.5));
  for (const [joinsTried, joinFailedForGood] of [
    [1, false],
    [2, false],
    [3, true],
  ]) {
    await expect(joinWith({ ffmpegPath: standInFfmpeg('exit 1') })).rejects.toThrow();
    expect(await readFinishingFile(folder)).toMatchObject({ joinsTried, joinFailedForGood });
  }
});

test('a refused file takes the place of one refused before, and is no try', async () => {
  const { folder, notes, parts, told, joinWith, files } = aRecording();
  // This earlier refused file is empty, so the length found below can only come from the new one.
  writeFileSync(join(folder, 'recording.mp4.refused'), '');
  const refusal: unknown = await joinWith({ check: refuses }).catch((error: unknown) => error);
  expect(saysTheCheckRefused('abc', refusal as NotWhole)).toBe(
    'finishing abc: the joined file does not read as whole: the check refused it (it is odd). It ' +
      'is kept as recording.mp4.refused and the parts are untouched; it is joined again when the ' +
      'app is next started',
  );
  expect(told).toEqual(['began', 'failed']);
  expect(files()).toEqual(['finishing.json', 'recording.mp4.refused']);
  const refused = readFileSync(join(folder, 'recording.mp4.refused'));
  expect(refused.length).toBeGreaterThan(0);
  const joinFailed = 'the joined file does not play to its end: it is odd';
  // A refusal notes its reason but no tries, as it may be the check that is wrong.
  expect(await readFinishingFile(folder)).toEqual({ version: 1, joinFailed });

  // This file was cut short once it was in place.
  writeFileSync(join(folder, 'recording.mp4'), refused.subarray(0, -1));
  // No check is passed here, so the real one reads the file. The index comes last in it, and so
  // one missing byte is enough.
  await expect(checkTheJoinedFile(folder, notes, parts)).rejects.toThrow('its index is cut short');
  expect(files()).toEqual(['finishing.json', 'recording.mp4.refused']);
});

test('a refused file that cannot be set aside is told by the name it keeps', async () => {
  const { folder, notes, parts, joinWith, files } = aRecording();
  // A folder under this name can neither be removed by a plain `rm` nor be replaced by a file, so
  // the renaming fails.
  mkdirSync(join(folder, 'recording.mp4.refused'));
  const atTheJoin = await joinWith({ check: refuses }).catch((error: unknown) => error);
  expect(atTheJoin).toBeInstanceOf(RefusedAndNotSetAside);
  expect(saysTheCheckRefused('abc', atTheJoin as NotWhole)).toMatch(
    /it is still recording\.mp4\.joining, and the next join writes over it\..* joined again when/,
  );
  // The refusal left only recording.mp4.joining, so this join runs in full, writes over that file
  // and passes the real check. Now the same refusal can be tried on a file already in place.
  await joinWith();
  const check = checkTheJoinedFile(folder, notes, { ...parts, check: refuses });
  const inPlace = await check.catch((error: unknown) => error);
  expect(saysTheCheckRefused('abc', inPlace as NotWhole)).toMatch(
    /it is still recording\.mp4, and is not sent\..* checked again when/,
  );
  expect(files()).toContain('recording.mp4');
});

test('nothing is held against a joined file whose part is gone', async () => {
  const { folder, notes, parts, joinWith, files } = aRecording();
  await joinWith();
  const noted = await readFinishingFile(folder);
  // The plan now counts part 1 only, so the whole joined file no longer fits it and the check
  // refuses it. The missing part is found before anything is noted or renamed.
  rmSync(join(folder, 'part-2.aac'));
  const check = checkTheJoinedFile(folder, notes, parts);
  await expect(check).rejects.toThrow(PartGone);
  await expect(check).rejects.toThrow('part-2.aac, which the notes name, is not on the computer');
  expect(files()).toEqual(['finishing.json', 'recording.mp4']);
  expect(await readFinishingFile(folder)).toEqual(noted);
});

test('a joined file that a virus scanner holds for a moment is put in place all the same', async () => {
  const { told, joinWith, files } = aRecording();
  // `delete` is true only while the name is still in the set, so each operation fails once and
  // works when it is tried again.
  const heldOnceFor = new Set(['open', 'rename']);
  const failIfHeldFor = (what: string) => {
    if (heldOnceFor.delete(what)) throw Object.assign(new Error('it is busy'), { code: 'EBUSY' });
  };
  const fileSystem: JoinedFileSystem = {
    async open(path, flags) {
      failIfHeldFor('open');
      return open(path, flags);
    },
    async rename(from, to) {
      failIfHeldFor('rename');
      await rename(from, to);
    },
  };
  await joinWith({ fileSystem });
  expect(told).toEqual(['began', 'ended']);
  expect(files()).toEqual(['finishing.json', 'recording.mp4']);
});

test('a file is on the disk before it is checked, and its name after it is in place', async () => {
  const events: string[] = [];
  const fileSystem = (code: string): JoinedFileSystem => ({
    async open(path, flags) {
      const file = await open(path, flags);
      return {
        async sync() {
          events.push(`sync ${basename(path)}`);
          // Only the folder is opened with `r`; the joined file is opened with `r+` and really
          // flushed. The event is pushed first, so the refused flush still counts in the order.
          if (flags === 'r') throw Object.assign(new Error('no'), { code });
          await file.sync();
        },
        close: () => file.close(),
      };
    },
    async rename(from, to) {
      // The new name must not be there until the check has passed.
      expect(existsSync(to)).toBe(false);
      events.push(`rename to ${basename(to)}`);
      await rename(from, to);
    },
  });
  const saidWith = async (code: string) => {
    const { folder, lines, joinWith } = aRecording();
    // The list is shared by all three calls and has to be emptied before each.
    events.length = 0;
    await joinWith({
      fileSystem: fileSystem(code),
      check: async () => void events.push('check'),
    });
    const order = ['sync recording.mp4.joining', 'check', 'rename to recording.mp4'];
    expect(events).toEqual([...order, `sync ${basename(folder)}`]);
    return lines;
  };
  expect(await saidWith('EPERM')).toEqual([
    'this computer will not put a folder on the disk (EPERM): a joined recording is put in place ' +
      'all the same, and joined again should a power cut take its name',
  ]);
  // The module remembers that it has said this, so a second recording logs nothing.
  expect(await saidWith('EPERM')).toEqual([]);
  // EIO is not among the codes for a folder that can't be flushed, so it is logged even after the
  // note above was given.
  expect(await saidWith('EIO')).toEqual([expect.stringContaining('could not be put on the disk')]);
});
