/** The first check of a downloaded file: its size and its SHA-256. */
import { createHash } from 'node:crypto';
import { createReadStream, readFileSync } from 'node:fs';
import { stat } from 'node:fs/promises';
import { pipeline } from 'node:stream/promises';
import type { UpdateRelease } from './updateRelease.ts';

export type Digest = Pick<UpdateRelease, 'sha256' | 'size'>;

export async function digestOf(file: string): Promise<Digest> {
  const hash = createHash('sha256');
  await pipeline(createReadStream(file), hash);
  return { sha256: hash.digest('hex'), size: (await stat(file)).size };
}

/** For the end of the application, which waits for no promise. */
export function digestAtOnce(file: string): Digest {
  const bytes = readFileSync(file);
  return { sha256: createHash('sha256').update(bytes).digest('hex'), size: bytes.length };
}

/** Null when they agree. */
export function digestRefusal(what: string, got: Digest, release: UpdateRelease): string | null {
  if (got.size !== release.size) {
    return `the ${what} is ${got.size} bytes, and update.json says ${release.size}`;
  }
  if (got.sha256 !== release.sha256) {
    return `the ${what}'s SHA-256 is ${got.sha256}, and update.json says ${release.sha256}`;
  }
  return null;
}
