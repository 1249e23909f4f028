/** Reads the feed and downloads what it names, by way of the computer's own proxy. */
import { createWriteStream } from 'node:fs';
import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import { json } from 'node:stream/consumers';
import { pipeline } from 'node:stream/promises';
import type { FetchThroughTheWebEngine } from '../runtime/desktopRuntime.ts';
import type { UpdateRelease } from './updateRelease.ts';

const FEED_WITHIN_MILLISECONDS = 30_000;
const LONGEST_FEED_BYTES = 65_536;

export async function readFeed(
  fetch: FetchThroughTheWebEngine,
  feed: string,
  cut: AbortSignal,
): Promise<unknown> {
  const signal = AbortSignal.any([cut, AbortSignal.timeout(FEED_WITHIN_MILLISECONDS)]);
  const body = await bodyAt(fetch, feed, 'update.json', signal);
  return json(atMost(LONGEST_FEED_BYTES, 'update.json', body));
}

/**
 * Gives the file's path. The file can have hundreds of megabytes, so it is never held in memory.
 * The download ends at the size that the feed names, or a host could fill the disk.
 */
export async function downloadInto(
  fetch: FetchThroughTheWebEngine,
  folder: string,
  name: string,
  { url, size }: Pick<UpdateRelease, 'url' | 'size'>,
  cut: AbortSignal,
): Promise<string> {
  const file = join(folder, name);
  await mkdir(folder, { recursive: true });
  const body = await bodyAt(fetch, url, name, cut);
  await pipeline(atMost(size, name, body), createWriteStream(file), { signal: cut });
  return file;
}

async function bodyAt(
  fetch: FetchThroughTheWebEngine,
  address: string,
  name: string,
  signal: AbortSignal,
): Promise<AsyncIterable<Uint8Array>> {
  const { status, body } = await fetch(address, { signal, redirect: 'error' });
  if (status !== 200 || !body) throw new Error(`${name} answered ${status}`);
  return body;
}

async function* atMost(
  bytes: number,
  name: string,
  body: AsyncIterable<Uint8Array>,
): AsyncGenerator<Uint8Array> {
  let taken = 0;
  for await (const chunk of body) {
    taken += chunk.length;
    if (taken > bytes) throw new Error(`${name} is longer than ${bytes} bytes`);
    yield chunk;
  }
}
