/** Reads the feed and downloads what it names, by way of the computer's own proxy. */
import { createWriteStream } from 'node:fs';
import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import type { FetchThroughTheWebEngine } from '../runtime/desktopRuntime.ts';

const FEED_WITHIN_MILLISECONDS = 30_000;

export async function readFeed(
  fetch: FetchThroughTheWebEngine,
  feed: string,
  cut: AbortSignal,
): Promise<unknown> {
  const signal = AbortSignal.any([cut, AbortSignal.timeout(FEED_WITHIN_MILLISECONDS)]);
  const answer = await fetch(feed, { signal, redirect: 'error' });
  if (answer.status !== 200) throw new Error(`update.json answered ${answer.status}`);
  return answer.json();
}

/** Gives the file's path. It may have hundreds of megabytes, so it is never held in memory. */
export async function downloadInto(
  fetch: FetchThroughTheWebEngine,
  folder: string,
  name: string,
  url: string,
  cut: AbortSignal,
): Promise<string> {
  const file = join(folder, name);
  await mkdir(folder, { recursive: true });
  const { status, body } = await fetch(url, { signal: cut, redirect: 'error' });
  if (status !== 200 || !body) throw new Error(`${name} answered ${status}`);
  await pipeline(Readable.from(body), createWriteStream(file), { signal: cut });
  return file;
}
