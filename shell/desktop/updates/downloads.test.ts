import { createServer } from 'node:http';
import { expect, test } from 'vitest';
import { portOf } from '../../../testing/listening.ts';
import { temporaryFolder } from '../../../testing/temporaryFolder.ts';
import { downloadInto, readFeed } from './downloads.ts';

test('a host that sends the updater elsewhere is not followed', async () => {
  const server = createServer((request, response) => {
    if (request.url === '/elsewhere') response.end('{}');
    else response.writeHead(302, { Location: '/elsewhere' }).end();
  });
  const address = `http://127.0.0.1:${await portOf(server)}/update`;
  const { signal } = new AbortController();
  await expect(readFeed(fetch, address, signal)).rejects.toThrow();
  const download = downloadInto(fetch, temporaryFolder(), 'update.exe', address, signal);
  await expect(download).rejects.toThrow();
});
