/** Lets one copy of the application run for each data folder, and tells it of every other start. */
import { spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { rmSync } from 'node:fs';
import { connect, createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

/** A Mac takes no longer path for a socket than 103 characters. */
const NAME_CHARACTERS = 24;
const CONNECTS = `require('net').connect(process.argv[1])
  .on('connect', () => process.exit(0)).on('error', () => process.exit(1))`;

/**
 * True when this copy is the one. Where the system has names that are no files, the name goes with the
 * copy that has it, however that ends.
 */
export function takeTheOneCopyLock(
  dataFolder: string,
  anotherStart: () => void,
  platform: string = process.platform,
): boolean {
  const digest = createHash('sha256').update(dataFolder).digest('hex').slice(0, NAME_CHARACTERS);
  const name = `ondraval-${digest}`;
  if (platform === 'darwin') {
    const file = join(tmpdir(), name);
    if (take(file, anotherStart)) return true;
    // One that was killed leaves its file behind. Asking tells the other of this start, too.
    if (isAnswered(file)) return false;
    rmSync(file, { force: true });
    return take(file, anotherStart);
  }
  const path = platform === 'win32' ? `\\\\.\\pipe\\${name}` : `\0${name}`;
  if (take(path, anotherStart)) return true;
  connect(path)
    .on('error', () => {})
    .unref();
  return false;
}

function take(path: string, anotherStart: () => void): boolean {
  const server = createServer((connection) => {
    connection.on('error', () => {}).destroy();
    anotherStart();
  });
  server.on('error', () => {});
  // A name is taken at once, unlike a port.
  server.listen(path).unref();
  return server.listening;
}

function isAnswered(path: string): boolean {
  return spawnSync(process.execPath, ['-e', CONNECTS, path]).status === 0;
}
