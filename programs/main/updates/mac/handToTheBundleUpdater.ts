/**
 * Hands a checked archive to the platform's own updater, from a feed on this computer that offers it
 * once. Left to itself with the maker's feed, that updater would miss a newer build of the same
 * version, and would download whatever it found at once, in the middle of a meeting too.
 */
import { randomBytes } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import { pipeline } from 'node:stream';
import { realTimers, type Timers } from '../../../../tools/timers.ts';
import { closeAtOnce, listenOn } from '../../signIn/loopbackServer.ts';
import type { BundleUpdater } from '../../runtime/desktopRuntime.ts';
import type { UpdateRelease } from '../updateRelease.ts';

const BUNDLE_UPDATER_WITHIN_MILLISECONDS = 600_000;
const HOST = '127.0.0.1';

/** Settles once the updater has the archive. */
export async function handToTheBundleUpdater(
  updater: BundleUpdater,
  zip: string,
  release: UpdateRelease,
  timers: Timers = realTimers,
): Promise<void> {
  const { version, build, sha256, size } = release;
  // Other programs on this computer can reach the port, but not guess the paths.
  const token = randomBytes(16).toString('hex');
  const feedPath = `/${token}/update`;
  const zipPath = `/${token}/Ondraval-${version}-${build}.zip`;
  let base = '';
  let isOffered = false;

  function answer(request: IncomingMessage, response: ServerResponse): void {
    const [path] = (request.url ?? '').split('?', 1);
    if (request.method === 'GET' && path === feedPath) {
      if (isOffered) {
        response.writeHead(204).end();
        return;
      }
      isOffered = true;
      const name = `${version} (${build})`;
      const offer = JSON.stringify({ url: base + zipPath, name, version, sha256, size });
      const headers = {
        'Content-Type': 'application/json',
        'Content-Length': Buffer.byteLength(offer),
      };
      response.writeHead(200, headers).end(offer);
    } else if (request.method === 'GET' && path === zipPath) {
      response.writeHead(200, { 'Content-Type': 'application/zip', 'Content-Length': size });
      // The updater itself tells of a download that breaks off.
      pipeline(createReadStream(zip), response, () => {});
    } else {
      response.writeHead(404).end();
    }
  }

  const server = createServer(answer);
  base = `http://${HOST}:${await listenOn(server, HOST, 0)}`;
  const cleanUps = [() => closeAtOnce(server)];
  try {
    await new Promise<void>((resolve, reject) => {
      const fail = (why: string) => reject(new Error(`${updater.name} ${why}`));
      const stopListening = updater.listen({
        downloaded: resolve,
        noUpdate: () => fail('was told of the update and said there was none'),
        failed: reject,
      });
      const within = BUNDLE_UPDATER_WITHIN_MILLISECONDS;
      const forgetTheLimit = timers.after(within, () =>
        fail(`did not have the update within ${within} ms`),
      );
      cleanUps.push(stopListening, forgetTheLimit);
      updater.check(base + feedPath);
    });
  } finally {
    for (const cleanUp of cleanUps) cleanUp();
  }
}
