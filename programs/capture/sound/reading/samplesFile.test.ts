/*
 * Checks, with real temporary files, what is written, what is logged and that closing comes to an
 * end.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../../../../testing/temporaryFolder.ts';
import { createSamplesFile } from './samplesFile.ts';

test('only the first samples are kept, behind what the file held', async () => {
  const path = join(temporaryFolder(), 'input-samples-1.raw');
  writeFileSync(path, 'before');
  const lines: string[] = [];
  const file = createSamplesFile(path, 3, (line) => lines.push(line));
  // At two bytes a sample, 'aabb' is two samples, 'ccdd' is cut to 'cc' to make three, and 'eeff'
  // is dropped.
  for (const samples of ['aabb', 'ccdd', 'eeff']) file.add(Buffer.from(samples));
  await file.close();
  expect(readFileSync(path, 'utf8')).toBe('beforeaabbcc');
  expect(lines).toEqual([`kept 3 of the reader's samples in ${path}`]);
});

test('a file that cannot be written says so once, and is closed all the same', async () => {
  const path = join(temporaryFolder(), 'missing', 'samples.raw');
  const lines: string[] = [];
  const file = createSamplesFile(path, 1000, (line) => lines.push(line));
  file.add(Buffer.alloc(4));
  // The file is opened in the background, so its error arrives during this wait; the next `add`
  // then finds the failure known and writes nothing.
  await new Promise((resolve) => setTimeout(resolve, 50));
  file.add(Buffer.alloc(4));
  await file.close();
  expect(lines).toHaveLength(1);
  expect(lines[0]).toContain(`the reader's samples could not be kept in ${path}: ENOENT`);
});
