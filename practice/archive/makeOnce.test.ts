import { readdirSync, readFileSync, utimesSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../../testing/temporaryFolder.ts';
import { makeOnce } from './makeOnce.ts';

test('several who ask at once get one file, though an earlier maker of it was killed', async () => {
  const folder = temporaryFolder();
  const path = join(folder, 'kept');
  writeFileSync(`${path}.maker`, '');
  utimesSync(`${path}.maker`, 0, 0);
  let made = 0;
  const make = async (unfinished: string) => {
    made += 1;
    writeFileSync(unfinished, `made ${made}`);
  };
  expect(await Promise.all([1, 2, 3].map(() => makeOnce(path, make)))).toEqual([path, path, path]);
  expect(readFileSync(path, 'utf8')).toBe('made 1');
  expect(made).toBe(1);
  expect(readdirSync(folder)).toEqual(['kept']);
});

test('a file that could not be made is made by the next who asks', async () => {
  const path = join(temporaryFolder(), 'kept');
  await expect(makeOnce(path, () => Promise.reject(new Error('no room')))).rejects.toThrow(
    'no room',
  );
  await makeOnce(path, async (unfinished) => writeFileSync(unfinished, 'whole'));
  expect(readFileSync(path, 'utf8')).toBe('whole');
});

test('where nothing can be written, nobody waits for a file', async () => {
  // Not even root can make a file in this folder.
  await expect(makeOnce('/dev/fd/kept', async () => {})).rejects.toThrow('/dev/fd/kept.maker');
});
