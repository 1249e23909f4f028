/*
 * Runs the reading of the feed and the download against hosts on this computer that misbehave: one
 * redirects, the other never stops sending.
 */
import { createServer, type RequestListener } from 'node:http';
import { expect, onTestFinished, test } from 'vitest';
import { portOf } from '../../../testing/servers/listening.ts';
import { temporaryFolder } from '../../../testing/temporaryFolder.ts';
import { downloadInto, readFeed } from './downloads.ts';

async function aHostThat(answers: RequestListener): Promise<string> {
  const server = createServer(answers);
  onTestFinished(() => {
    // An answer without end keeps its connection open, and close alone would wait for it.
    server.close();
    server.closeAllConnections();
  });
  return `http://127.0.0.1:${await portOf(server)}/update`;
}

/**
 * Never aborted, so a rejection here has another cause.
 */
const { signal } = new AbortController();

test('a host that sends the updater elsewhere is not followed', async () => {
  const url = await aHostThat((request, response) => {
    // The "{}" is exactly the 2 bytes named below, so a download that followed would find the
    // right size.
    if (request.url === '/elsewhere') response.end('{}');
    else response.writeHead(302, { Location: '/elsewhere' }).end();
  });
  await expect(readFeed(fetch, url, signal)).rejects.toThrow();
  const release = { url, size: 2 };
  const download = downloadInto(fetch, temporaryFolder(), 'update.exe', release, signal);
  await expect(download).rejects.toThrow();
});

test('a host that sends without end is left at the size that was named', async () => {
  const url = await aHostThat((_request, response) => {
    const sendMore = () => {
      // Writes until the buffer is full; "drain" then starts it again.
      while (response.write(Buffer.alloc(10_000, ' ')));
    };
    response.on('drain', sendMore);
    sendMore();
  });
  await expect(readFeed(fetch, url, signal)).rejects.toThrow(
    'update.json is longer than 65536 bytes',
  );
  // At 10,000 bytes a write, the third passes this size.
  const release = { url, size: 25_000 };
  const download = downloadInto(fetch, temporaryFolder(), 'update.exe', release, signal);
  await expect(download).rejects.toThrow('update.exe is longer than 25000 bytes');
});
