/**
 * Makes a file only once, though many programs may ask for it at a time, and keeps it for every
 * run.
 */
import { rmSync, statSync, writeFileSync } from 'node:fs';
import { mkdir, mkdtemp, rename, rm, stat, utimes } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';

const LOOKED_FOR_EVERY_MILLISECONDS = 200;
const MAKER_TELLS_EVERY_MILLISECONDS = 1000;
/** A maker that was silent for so long was killed. If it was only slow, both make the file. */
const MAKER_IS_GONE_AFTER_MILLISECONDS = 10_000;

/** The file appears whole. Whoever comes second waits for it. */
export async function makeOnce(
  path: string,
  make: (unfinished: string) => Promise<unknown>,
): Promise<string> {
  await mkdir(dirname(path), { recursive: true });
  const maker = `${path}.maker`;
  while (!(await isThere(path))) {
    if (isTheFirst(maker)) await makeAs(maker, path, make);
    else await sleep(LOOKED_FOR_EVERY_MILLISECONDS);
  }
  return path;
}

async function isThere(path: string): Promise<boolean> {
  return stat(path).then(Boolean, () => false);
}

/** Asks and answers without a pause, so that no other caller in this process can come between. */
function isTheFirst(maker: string): boolean {
  const toldAt = statSync(maker, { throwIfNoEntry: false })?.mtimeMs ?? Infinity;
  if (Date.now() - toldAt > MAKER_IS_GONE_AFTER_MILLISECONDS) rmSync(maker, { force: true });
  try {
    writeFileSync(maker, '', { flag: 'wx' });
    return true;
  } catch (error) {
    // After any other failure, such as a folder that may not be written in, no file would ever
    // come.
    if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error;
    return false;
  }
}

async function makeAs(
  maker: string,
  path: string,
  make: (unfinished: string) => Promise<unknown>,
): Promise<void> {
  const telling = setInterval(() => {
    utimes(maker, new Date(), new Date()).catch(() => {});
  }, MAKER_TELLS_EVERY_MILLISECONDS);
  const own = await mkdtemp(join(dirname(path), 'making-'));
  try {
    // Another maker may have finished the file since the last look.
    if (await isThere(path)) return;
    const unfinished = join(own, basename(path));
    await make(unfinished);
    await rename(unfinished, path);
  } finally {
    clearInterval(telling);
    await Promise.all([own, maker].map((left) => rm(left, { recursive: true, force: true })));
  }
}
