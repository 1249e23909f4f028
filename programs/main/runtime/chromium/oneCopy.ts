/** Lets one copy of the application run for each data folder, and tells it of every other start. */
import { spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { rmSync } from 'node:fs';
import { connect, createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

/** The name is short, as a Mac takes at most 103 characters for a socket's path. */
const NAME_CHARACTERS = 24;
const CONNECTS = `require('net').connect(process.argv[1])
  .on('connect', () => process.exit(0)).on('error', () => process.exit(1))`;

/**
 * True when this copy may run. The lock is the name of a socket. On Linux and Windows such a name
 * is no file, so it is free again however its copy ended.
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
    // A copy that was killed leaves its socket's file behind, on which nobody answers. A copy that
    // does answer learns of this start by it.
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
  // A name is taken by the time `listen` returns, unlike a port.
  server.listen(path).unref();
  return server.listening;
}

function isAnswered(path: string): boolean {
  return spawnSync(process.execPath, ['-e', CONNECTS, path]).status === 0;
}
