/**
 * Reads and moves small files at once, without waiting. A life does so thousands of times, and each
 * would wait for a thread of the platform's; what happens must not depend on which thread is done
 * first.
 */
import * as disk from 'node:fs';
import promised from 'node:fs/promises';
import { syncBuiltinESMExports } from 'node:module';

const SYNCHRONOUS = {
  readFile: disk.readFileSync,
  stat: disk.statSync,
  lstat: disk.lstatSync,
  realpath: disk.realpathSync,
  readdir: disk.readdirSync,
  rename: disk.renameSync,
  unlink: disk.unlinkSync,
  rmdir: disk.rmdirSync,
};

/** Makes the disk quick for the whole process until `work` is done. */
export async function withAQuickDisk(work: () => Promise<void>): Promise<void> {
  const before = { ...promised };
  for (const [name, now] of Object.entries(SYNCHRONOUS)) {
    const atOnce = async (...asked: unknown[]) =>
      (now as (...asked: unknown[]) => unknown)(...asked);
    Object.assign(promised, { [name]: atOnce });
  }
  syncBuiltinESMExports();
  try {
    await work();
  } finally {
    Object.assign(promised, before);
    syncBuiltinESMExports();
  }
}
