/** Lets one copy of the application run for each data folder, and tells it of every other start. */
import { createHash } from 'node:crypto';
import { connect, createServer } from 'node:net';

/**
 * True when this copy is the one. The name is the system's, not a file's, so that it goes with the copy
 * that has it, however that ends.
 */
export function takeTheOneCopyLock(dataFolder: string, anotherStart: () => void): boolean {
  const name = `ondraval-${createHash('sha256').update(dataFolder).digest('hex')}`;
  const path = process.platform === 'win32' ? `\\\\.\\pipe\\${name}` : `\0${name}`;
  const server = createServer((connection) => {
    connection.on('error', () => {}).destroy();
    anotherStart();
  });
  server.on('error', () => {});
  // A name is taken at once, unlike a port.
  server.listen(path).unref();
  if (server.listening) return true;
  connect(path)
    .on('error', () => {})
    .unref();
  return false;
}
