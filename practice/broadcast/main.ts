/**
 * One whole broadcast of the test tone by the real capture process, to servers on this computer,
 * followed in the terminal until Ctrl-C stops it and its recording is sent. A first argument names
 * another folder for its files.
 */
import { mkdirSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { clearLine, cursorTo } from 'node:readline';
import type { MessageFromTheCapture, WhatACallAsks } from '../../protocol/captureMessages.ts';
import {
  NOT_CAPTURING,
  RESOURCES_FOLDER_ARGUMENT,
  RUN_FOLDER_ARGUMENT,
  SILENCE_DECIBELS,
  SOUNDS_FOLDER_ARGUMENT,
} from '../../protocol/captureProtocol.ts';
import { finishedRecording } from './finishedRecording.ts';
import { forkTheCapture } from './forkedCapture.ts';
import { startBroadcastServers } from './servers.ts';
import { statusLine } from './statusLine.ts';

const PROJECT = join(import.meta.dirname, '..', '..');
const CAPTURE = join(PROJECT, 'out', 'capture.js');
const FINISH = join(PROJECT, 'out', 'finish.js');

const runFolder = resolve(process.argv[2] ?? join(PROJECT, 'run'));
const streamedFolder = join(runFolder, 'streamed');
mkdirSync(streamedFolder, { recursive: true });

const servers = await startBroadcastServers({
  // The log strikes the password out, wherever it stands: it must be no other word's part.
  credential: { user: 'practice', password: 'let-me-in' },
  folder: streamedFolder,
});
const ready = Promise.withResolvers<void>();
const connected = Promise.withResolvers<void>();
const over = Promise.withResolvers<void>();
let status = NOT_CAPTURING;
let level = { peak: SILENCE_DECIBELS, average: SILENCE_DECIBELS };
let recording = '';

const folders = [RUN_FOLDER_ARGUMENT + runFolder, RESOURCES_FOLDER_ARGUMENT + PROJECT];
const capture = forkTheCapture(
  CAPTURE,
  [...folders, SOUNDS_FOLDER_ARGUMENT + join(PROJECT, 'sounds')],
  { ONDRAVAL_INPUT: 'testTone' },
  hear,
);
capture.child.once('exit', (code, signal) => {
  if (status.ended === null) giveUp(`The capture process ended by itself (${signal ?? code}).`);
});

await ready.promise;
console.log('A practice broadcast of the test tone. Ctrl-C stops it.');
await ask({ call: 'prepare', broadcast: servers.meeting });
process.on('SIGINT', stop);
process.on('SIGTERM', stop);
await Promise.race([connected.promise, over.promise]);
servers.startTheMeeting();
// Without vorbels's time for it, the recording is needed at once. A clean one's meeting would have to
// wait for minutes to hear that Wowza's own will do.
servers.vorbels.council(servers.meeting.council).startedAtMs = null;
await ask({ call: 'goLive' });
await over.promise;

await capture.close();
// From here on a Ctrl-C ends it all: the next broadcast practised here sees to what is left.
process.off('SIGINT', stop).off('SIGTERM', stop);
if (process.stdout.isTTY) console.log();
if (recording !== '') {
  console.log(`The recording is in ${join(runFolder, 'recordings', recording)}`);
  console.log(await finishedRecording(FINISH, folders, runFolder, recording, servers.vorbels));
}
await servers.close();
console.log(`What the streaming server took is in ${streamedFolder}`);
console.log(`What happened is in ${join(runFolder, 'capture.log')}`);

function hear(message: MessageFromTheCapture): void {
  if (message.kind === 'ready') ready.resolve();
  if (message.kind === 'level') {
    ({ level } = message);
    if (process.stdout.isTTY && status.phase !== 'idle') show();
  }
  // The last status says how the broadcast ended; what comes after it is idle.
  if (message.kind !== 'status' || status.ended !== null) return;
  ({ status } = message);
  recording = status.recording ?? '';
  if (status.link === 'connected') connected.resolve();
  if (status.ended !== null) over.resolve();
  show();
}

function stop(): void {
  servers.stopTheMeeting();
  void ask({ call: 'stop', leavingOutTheUnconfirmed: false, askedFrom: 'appItself' });
}

async function ask(call: WhatACallAsks): Promise<void> {
  const answer = await capture.ask(call);
  if (!answer.ok) giveUp(answer.message);
}

function giveUp(why: string): never {
  console.error(why);
  // The capture process ends by itself once nobody is at the other end of its line.
  process.exit(1);
}

function show(): void {
  const line = statusLine(status, level);
  if (!process.stdout.isTTY) {
    console.log(line);
    return;
  }
  cursorTo(process.stdout, 0);
  process.stdout.write(line.slice(0, (process.stdout.columns || 80) - 1));
  clearLine(process.stdout, 1);
}
