/** Makes a file that is kept for every run, once, however many programs ask for it at a time. */
import { rmSync, statSync, writeFileSync } from 'node:fs';
import { mkdir, mkdtemp, rename, rm, stat, utimes } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';

const LOOKED_FOR_EVERY_MILLISECONDS = 200;
const MAKER_TELLS_EVERY_MILLISECONDS = 1000;
/** One that tells no more was killed. On a busy computer it may be late: then both make the file. */
const MAKER_IS_GONE_AFTER_MILLISECONDS = 10_000;

/** It appears whole. Who comes second waits for it. */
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

/** In one go, so that no other look of this process comes between. */
function isTheFirst(maker: string): boolean {
  const toldAt = statSync(maker, { throwIfNoEntry: false })?.mtimeMs ?? Infinity;
  if (Date.now() - toldAt > MAKER_IS_GONE_AFTER_MILLISECONDS) rmSync(maker, { force: true });
  try {
    writeFileSync(maker, '', { flag: 'wx' });
    return true;
  } catch (error) {
    // Of any other failure, as in a folder that is somebody else's, the end would be waited for in vain.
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
    // Another may have finished it since this one looked.
    if (await isThere(path)) return;
    const unfinished = join(own, basename(path));
    await make(unfinished);
    await rename(unfinished, path);
  } finally {
    clearInterval(telling);
    await Promise.all([own, maker].map((left) => rm(left, { recursive: true, force: true })));
  }
}
