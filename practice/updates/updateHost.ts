/**
 * A small download host on this computer: update.json, and the one file that it names. It can stop in
 * the middle of the file, as a slow line does.
 */
import { createHash } from 'node:crypto';
import { createServer } from 'node:http';
import { listenOnThisComputer, THIS_COMPUTER } from '../http/listen.ts';

export type UpdateHostOptions = {
  readonly build: number;
  readonly version: string;
  /** The file's ending: an installer for Windows, or an archive for a Mac. */
  readonly ending: '.exe' | '.zip';
  readonly file: Uint8Array;
  readonly port?: number;
};

export type UpdateHost = {
  readonly feed: string;
  /** How many downloads were begun, whatever became of them. */
  downloads: number;
  /** While true, a download gets half of the file and then nothing more. */
  isSlow: boolean;
  /** The bytes that are sent. A change of them leaves update.json as it was. */
  file: Uint8Array;
  stop(): void;
};

const FEED_PATH = '/download/update.json';

export async function startUpdateHost(options: UpdateHostOptions): Promise<UpdateHost> {
  const { build, version, ending, file, port = 0 } = options;
  const name = `Ondraval-${version}-${build}${ending}`;
  const release = {
    version,
    build,
    sha256: createHash('sha256').update(file).digest('hex'),
    size: file.length,
    url: name,
  };

  const server = createServer((request, response) => {
    if (request.url === FEED_PATH) {
      response.writeHead(200, { 'Content-Type': 'application/json' }).end(JSON.stringify(release));
    } else if (request.url === `/download/${name}`) {
      host.downloads += 1;
      response.writeHead(200, { 'Content-Length': host.file.length });
      if (host.isSlow) response.write(host.file.subarray(0, host.file.length / 2));
      else response.end(host.file);
    } else {
      response.writeHead(404).end();
    }
  });
  const chosenPort = await listenOnThisComputer(server, port);
  const host: UpdateHost = {
    feed: `http://${THIS_COMPUTER}:${chosenPort}${FEED_PATH}`,
    downloads: 0,
    isSlow: false,
    file,
    stop() {
      server.close();
      server.closeAllConnections();
    },
  };
  return host;
}
