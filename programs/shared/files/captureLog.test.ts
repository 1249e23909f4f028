/*
 * Checks that the capture log rotates at its size limit, survives a disk or a rename that fails,
 * and still tells its lines when they cannot be written. The files are real, and failures are
 * brought about by replacing one function of the real file system. With the clock fixed in logIn,
 * whole files can be compared. What is told mixes log lines with messages about failures, so some
 * expectations filter it.
 */
import { readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../../../testing/temporaryFolder.ts';
import {
  createCaptureLog,
  LARGEST_LOG_BYTES,
  PREVIOUS_LOG_FILE_NAME,
  realFileSystem,
} from './captureLog.ts';

const NOW = '2026-10-14T09:05:07.123Z';

function logIn(folder: string, fileSystem = realFileSystem) {
  const told: string[] = [];
  const path = join(folder, 'capture.log');
  const log = createCaptureLog(
    path,
    (line) => void told.push(line),
    () => new Date(NOW),
    fileSystem,
  );
  return { log, told, path, previous: join(folder, PREVIOUS_LOG_FILE_NAME) };
}

test('a log past its limit is rotated once, and both of its writers follow', () => {
  const { log, path, previous } = logIn(temporaryFolder());
  // A second log on the same path plays the other writer.
  const other = logIn(join(path, '..')).log;
  // A log of exactly the limit is not past it, so "one" still goes into it. That line takes it
  // over, and "two" is the first in the new file.
  writeFileSync(path, 'x'.repeat(LARGEST_LOG_BYTES));
  log.line('one');
  expect(readFileSync(path, 'utf8')).toMatch(/one\n$/);
  other.line('two');
  log.line('three');
  other.line('four');
  expect(readFileSync(path, 'utf8')).toBe(`${NOW} two\n${NOW} three\n${NOW} four\n`);
  expect(readFileSync(previous).length).toBe(LARGEST_LOG_BYTES + `${NOW} one\n`.length);

  rmSync(path);
  log.line('five');
  expect(readFileSync(path, 'utf8')).toBe(`${NOW} five\n`);
});

test('a log that the other process has just rotated is not rotated again', () => {
  const folder = temporaryFolder();
  let looks = 0;
  const { log, path, previous } = logIn(folder, {
    ...realFileSystem,
    fileAt(at) {
      looks += 1;
      // The other process gets in between the first look, which finds the log too long, and the
      // second, which finds a short new one. Rotating again would put "theirs" over the long
      // previous log.
      if (looks === 2) {
        renameSync(path, previous);
        writeFileSync(path, 'theirs\n');
      }
      return realFileSystem.fileAt(at);
    },
  });
  writeFileSync(path, 'x'.repeat(LARGEST_LOG_BYTES + 1));
  log.line('mine');
  expect(readFileSync(path, 'utf8')).toBe(`theirs\n${NOW} mine\n`);
  expect(readFileSync(previous).length).toBe(LARGEST_LOG_BYTES + 1);
});

test('while the previous log cannot be replaced every line goes on into the long one', () => {
  let isHeld = true;
  const { log, told, path, previous } = logIn(temporaryFolder(), {
    ...realFileSystem,
    rename(from, to) {
      if (isHeld) throw Object.assign(new Error('EPERM'), { code: 'EPERM' });
      realFileSystem.rename(from, to);
    },
  });
  writeFileSync(path, 'x'.repeat(LARGEST_LOG_BYTES + 1));
  log.line('one');
  log.line('two');
  isHeld = false;
  log.line('three');
  const grown = readFileSync(previous, 'utf8').slice(LARGEST_LOG_BYTES + 1);
  expect(grown).toBe(`${NOW} one\n${NOW} two\n`);
  expect(readFileSync(path, 'utf8')).toBe(`${NOW} three\n`);
  // Three lines and nothing else: the failed renames are not told.
  expect(told).toHaveLength(3);
});

test('a disk that refuses is told once, and no line is joined to one cut short', async () => {
  // How many bytes a write takes: all of them, the first few, or none, in which case it fails.
  let room = Infinity;
  const { log, told, path } = logIn(temporaryFolder(), {
    ...realFileSystem,
    write(descriptor, bytes) {
      if (room === 0) throw new Error('ENOSPC');
      return realFileSystem.write(descriptor, bytes.subarray(0, room));
    },
  });
  const failures = () => told.filter((line) => line.includes('the log cannot be written')).length;
  log.line('one');
  room = 10;
  log.line('two');
  room = 0;
  log.line('three');
  expect(failures()).toBe(1);
  room = Infinity;
  log.line('four');
  // Ten bytes of "two" reached the disk, just its date. A line break closes that piece before
  // "four", and "three" is missing altogether.
  expect(readFileSync(path, 'utf8')).toBe(`${NOW} one\n${NOW.slice(0, 10)}\n${NOW} four\n`);
  room = 0;
  log.line('five');
  // The write of "four" succeeded in between, so a new failure is told again.
  expect(failures()).toBe(2);
  await log.close();
  await log.close();
  room = Infinity;
  // After closing, a line is still told but no longer written, even with room on the disk.
  log.line('six');
  expect(readFileSync(path, 'utf8')).toMatch(/four\n$/);
  const texts = ['one', 'two', 'three', 'four', 'five', 'six'].map((text) => `${NOW} ${text}`);
  expect(told.filter((line) => !line.includes('cannot'))).toEqual(texts);
});

test('without a path every line is still told', () => {
  const told: string[] = [];
  createCaptureLog(null, (line) => void told.push(line)).line('one');
  // No clock is given here, so only the shape of the time can be checked.
  expect(told[0]).toMatch(/^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d\.\d{3}Z one$/);
});
