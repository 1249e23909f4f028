/** A tus server that does nothing but keep what it is sent. Tells its port. */
import { createServer } from 'node:http';
import { FileStore } from '@tus/file-store';
import { Server } from '@tus/server';
import { listenOnThisComputer } from '../../practice/http/listen.ts';

const tus = new Server({
  path: '/files',
  datastore: new FileStore({ directory: process.argv[2] ?? '' }),
});
const server = createServer((request, answer) => void tus.handle(request, answer));
process.send?.(await listenOnThisComputer(server, 0));
