/*
 * Drives the reading and changing of finishing.json in a real temporary folder and judges by what
 * is left on disk. It covers the order of changes, a change that is declined, text that is no JSON
 * object, and a path that cannot be read.
 */
import { mkdirSync, readFileSync, readdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../../../testing/temporaryFolder.ts';
import { changeTheFinishingFile, readFinishingFile } from './finishingFile.ts';

const textIn = (folder: string) => readFileSync(join(folder, 'finishing.json'), 'utf8');

test('changes are made in the order asked, each on what the one before left', async () => {
  const folder = temporaryFolder();
  // None of the three is awaited before the next is asked for, so the order comes from the turns
  // alone. The 99 is set on a record in memory and lost with the throw, so the third change reads
  // 1 and writes 2.
  const first = changeTheFinishingFile(folder, (record) => void (record['tries'] = 1));
  const failing = changeTheFinishingFile(folder, (record) => {
    record['tries'] = 99;
    throw new Error('no');
  });
  const third = changeTheFinishingFile(folder, (record) => {
    record['tries'] = Number(record['tries']) + 1;
  });
  await expect(failing).rejects.toThrow('no');
  await Promise.all([first, third]);
  expect(textIn(folder)).toBe('{"version":1,"tries":2}');
});

// The empty folder shows that no partly written file stays behind either.
test('a change that answers false writes nothing', async () => {
  const folder = temporaryFolder();
  await changeTheFinishingFile(folder, () => false);
  expect(readdirSync(folder)).toEqual([]);
});

test.each(['{', '[1]', '"1"', 'null'])('a file that holds %s is begun anew', async (text) => {
  const folder = temporaryFolder();
  writeFileSync(join(folder, 'finishing.json'), text);
  expect(await readFinishingFile(folder)).toBeNull();
  await changeTheFinishingFile(folder, (record) => void (record['why'] = 'stopPressed'));
  expect(await readFinishingFile(folder)).toEqual({ version: 1, why: 'stopPressed' });
});

test('a file that cannot be read just now fails the change and is left as it is', async () => {
  const folder = temporaryFolder();
  // A folder in the file's place fails to be read for everyone, root too, as a file held by a
  // scanner does.
  const path = join(folder, 'finishing.json');
  mkdirSync(path);
  expect(await readFinishingFile(folder)).toBeNull();
  let changed = false;
  const change = changeTheFinishingFile(folder, () => void (changed = true));
  // EISDIR is not ENOENT, so the read throws before the callback gets a record, and `changed`
  // stays false.
  await expect(change).rejects.toThrow('EISDIR');
  expect(changed).toBe(false);
  expect(readdirSync(folder)).toEqual(['finishing.json']);
});
