/**
 * One whole broadcast of the test tone, from this computer to a streaming server on it, followed in
 * the terminal until Ctrl-C stops it. A first argument names another folder to keep its files in.
 */
import { mkdirSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { clearLine, cursorTo } from 'node:readline';
import type { BroadcastCoreStatus, CoreLevel } from '../../shell/capture/capture/broadcastCore.ts';
import { createCapture } from '../../shell/capture/capture/capture.ts';
import { realPrograms } from '../../shell/capture/capture/programs.ts';
import { startPublisherThread } from '../../shell/capture/capture/publisherThread.ts';
import { DEFAULT_ACKNOWLEDGEMENT_WINDOW_BYTES } from '../../shell/capture/rtmp/publisherOptions.ts';
import { THE_TONE } from '../../shell/capture/sound/soundSource.ts';
import { startSecondTicks } from '../../shell/capture/sound/ticks.ts';
import { createCaptureLog, LOG_FILE_NAME } from '../../shell/shared/files/captureLog.ts';
import { FFMPEG_SETTING } from '../../shell/shared/programs/whichFfmpeg.ts';
import { startStreamingServer } from '../streaming/streamingServer.ts';
import { statusLine } from './statusLine.ts';

const CTRL_C = '\u0003';
const CREDENTIAL = { user: 'practice', password: 'practice' };

const runFolder = resolve(process.argv[2] ?? join(import.meta.dirname, '..', '..', 'run'));
const streamedFolder = join(runFolder, 'streamed');
mkdirSync(streamedFolder, { recursive: true });

let lastLogLine = '';
const logFile = join(runFolder, LOG_FILE_NAME);
const capturesLog = createCaptureLog(logFile, (line) => void (lastLogLine = line));
const log = (line: string): void => capturesLog.line(line);

const server = await startStreamingServer({ credential: CREDENTIAL, folder: streamedFolder });
const thread = startPublisherThread(log);
const ticks = startSecondTicks();
const ended = Promise.withResolvers<BroadcastCoreStatus>();
let level: CoreLevel = { peak: null, average: null };

const core = createCapture({
  runFolder,
  ticks,
  programsFor: () => realPrograms(process.env[FFMPEG_SETTING] || 'ffmpeg', process.platform, log),
  makePublisher: thread.makePublisher,
  log,
  tell(status) {
    if (status.phase === 'idle') ended.resolve(status);
  },
  tellLevel(measured) {
    level = measured;
    if (process.stdout.isTTY) show();
  },
  monotonicMilliseconds: () => performance.now(),
  memoryInUseBytes: () => process.memoryUsage.rss(),
});
ticks.onTick(() => {
  const { phase, wowzaHasAccepted } = core.status();
  if (phase === 'prepared' && wowzaHasAccepted) core.goLive();
  show();
});

core.prepare({
  source: THE_TONE,
  address: {
    host: 'localhost',
    port: server.port,
    insideTls: false,
    application: 'live',
    streamName: CREDENTIAL.user,
  },
  credential: CREDENTIAL,
  acknowledgementWindowBytes: DEFAULT_ACKNOWLEDGEMENT_WINDOW_BYTES,
  firstFrameMilliseconds: 0,
  keepSamplesSeconds: 0,
});
if (core.status().phase === 'idle') {
  console.error(lastLogLine);
  process.exit(1);
}
console.log('A practice broadcast of the test tone. Ctrl-C stops it.');
const stopListening = listenForCtrlC(() => void core.stop());

const last = await ended.promise;
show(last);
stopListening();
ticks.stop();
await thread.end();
await server.close();
await capturesLog.close();
if (process.stdout.isTTY) console.log();
console.log(`The recording is in ${last.recordingFolder}`);
console.log(`What the streaming server took is in ${streamedFolder}`);
console.log(`What happened is in ${logFile}`);

function show(status = core.status()): void {
  const line = statusLine(status, level);
  if (!process.stdout.isTTY) {
    console.log(line);
    return;
  }
  cursorTo(process.stdout, 0);
  process.stdout.write(line.slice(0, (process.stdout.columns || 80) - 1));
  clearLine(process.stdout, 1);
}

/**
 * As a key where there is a terminal: its signal would go to ffmpeg too, which would then end
 * before it has given its last frames.
 */
function listenForCtrlC(stop: () => void): () => void {
  process.on('SIGINT', stop);
  process.on('SIGTERM', stop);
  const { stdin } = process;
  if (!stdin.isTTY) return () => {};
  stdin.setRawMode(true);
  stdin.on('data', (keys) => {
    if (keys.includes(CTRL_C)) stop();
  });
  return () => {
    stdin.setRawMode(false);
    stdin.pause();
  };
}
