import { readFileSync, writeFileSync } from 'node:fs';
import disk from 'node:fs/promises';
import { syncBuiltinESMExports } from 'node:module';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { temporaryFolder } from '../../../testing/temporaryFolder.ts';
import { writeWhole } from './writeWhole.ts';

/** Windows refuses to replace a file that somebody has open. */
function refuseToReplaceAFile(times: number): void {
  const renames = vi.spyOn(disk, 'rename');
  const refusal = Object.assign(new Error('EPERM'), { code: 'EPERM' });
  for (let time = 0; time < times; time += 1) renames.mockRejectedValueOnce(refusal);
  syncBuiltinESMExports();
  onTestFinished(() => {
    renames.mockRestore();
    syncBuiltinESMExports();
  });
}

test('a file that somebody reads is replaced once it is free, and is not waited for long', async () => {
  const path = join(temporaryFolder(), 'journal.json');
  writeFileSync(path, 'old');
  refuseToReplaceAFile(3);
  await writeWhole(path, 'new');
  expect(readFileSync(path, 'utf8')).toBe('new');
  refuseToReplaceAFile(20);
  await expect(writeWhole(path, 'newer')).rejects.toThrow('EPERM');
});
