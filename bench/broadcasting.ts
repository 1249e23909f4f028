/**
 * A whole live broadcast of the test tone, recorded and published over loopback: the processor time
 * of the capture process and its encoder together, beside one ffmpeg that makes, encodes, records and
 * publishes the same tone.
 */
import { type ChildProcess, fork, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { forkTheCapture } from '../testing/processes/forkedCapture.ts';
import {
  RESOURCES_FOLDER_ARGUMENT,
  RUN_FOLDER_ARGUMENT,
  SOUNDS_FOLDER_ARGUMENT,
  type BroadcastToPrepare,
} from '../protocol/captureProtocol.ts';
import {
  BITS_A_SECOND,
  SAMPLE_RATE,
  SAMPLES_IN_A_FRAME,
} from '../programs/shared/sound/soundFormat.ts';
import { FFMPEG } from '../testing/sound/decodedSound.ts';
import { processorTime } from './measuring/processorTime.ts';

/** Long, as code that runs this seldom takes minutes to be compiled, and a meeting lasts hours. */
const SECONDS_TO_WARM_UP = 240;
const SECONDS_MEASURED = 60;
/** Several of each run at once, as the machine's other work slows now one and now another. */
const OF_EACH_AT_ONCE = 4;

const PROJECT = join(import.meta.dirname, '..');
const CAPTURE = join(PROJECT, 'out', 'capture.js');

export async function run(): Promise<void> {
  const folder = mkdtempSync(join(tmpdir(), 'ondraval-bench-'));
  const server = fork(join(import.meta.dirname, 'broadcasting/servers.ts'));
  const started: ChildProcess[] = [server];
  try {
    const [meeting] = (await once(server, 'message')) as [BroadcastToPrepare];
    const broadcasts: number[][] = [];
    const ffmpegs: number[][] = [];
    for (let each = 1; each <= OF_EACH_AT_ONCE; each += 1) {
      const runFolder = join(folder, String(each));
      const capture = await goLive(runFolder, meeting);
      started.push(capture);
      broadcasts.push([capture.pid ?? 0, encoderIn(runFolder)]);
      const ffmpeg = broadcastByFfmpeg(join(folder, `${each}.aac`), meeting, `ffmpeg${each}`);
      started.push(ffmpeg);
      ffmpegs.push([ffmpeg.pid ?? 0]);
    }
    await setTimeout(SECONDS_TO_WARM_UP * 1000);
    const before = [timeOf(broadcasts), timeOf(ffmpegs)] as const;
    await setTimeout(SECONDS_MEASURED * 1000);
    const after = [timeOf(broadcasts), timeOf(ffmpegs)] as const;

    server.send('how many frames?');
    const [frames] = (await once(server, 'message')) as [number[]];
    const due = (SECONDS_MEASURED * SAMPLE_RATE) / SAMPLES_IN_A_FRAME;
    if (frames.length !== 2 * OF_EACH_AT_ONCE || frames.some((count) => count < due)) {
      throw new Error(`not everything was published: ${frames.join(', ')} frames`);
    }
    const ofACore = (milliseconds: number) =>
      `${(milliseconds / OF_EACH_AT_ONCE / SECONDS_MEASURED / 10).toFixed(2)} %`;
    console.table({
      'the whole live path (aim: under 3 %)': { 'of a core': ofACore(after[0] - before[0]) },
      'one ffmpeg doing the same': { 'of a core': ofACore(after[1] - before[1]) },
    });
  } finally {
    // A capture process ends in order, and its encoder with it, once its line closes.
    const ended = started.map((program) => once(program, 'exit'));
    for (const program of started) {
      if (program.connected && program !== server) program.disconnect();
      else program.kill();
    }
    await Promise.all(ended);
    rmSync(folder, { recursive: true });
  }
}

async function goLive(runFolder: string, meeting: BroadcastToPrepare): Promise<ChildProcess> {
  const ready = Promise.withResolvers<void>();
  const connected = Promise.withResolvers<void>();
  const { child, ask } = forkTheCapture(
    CAPTURE,
    [
      RUN_FOLDER_ARGUMENT + runFolder,
      RESOURCES_FOLDER_ARGUMENT + PROJECT,
      SOUNDS_FOLDER_ARGUMENT + join(PROJECT, 'sounds'),
    ],
    { ONDRAVAL_INPUT: 'testTone' },
    (message) => {
      if (message.kind === 'ready') ready.resolve();
      if (message.kind === 'status' && message.status.link === 'connected') connected.resolve();
    },
  );
  await ready.promise;
  await ask({ call: 'prepare', broadcast: meeting });
  await connected.promise;
  const answer = await ask({ call: 'goLive' });
  if (!answer.ok) throw new Error(answer.message);
  return child;
}

function encoderIn(runFolder: string): number {
  const running = JSON.parse(readFileSync(join(runFolder, 'running.json'), 'utf8')) as {
    programs: { pid: number }[];
  };
  return running.programs[0]?.pid ?? 0;
}

function broadcastByFfmpeg(file: string, meeting: BroadcastToPrepare, stream: string) {
  const address = new URL(stream, meeting.publishAddress);
  address.username = meeting.publishUser ?? '';
  address.password = meeting.publishPassword ?? '';
  const tone = `-re -f lavfi -i sine=997:r=${SAMPLE_RATE} -ac 1 -c:a aac -b:a ${BITS_A_SECOND}`;
  const to = `-map 0 -f tee [f=adts]${file}|[f=flv]${address.href}`;
  return spawn(FFMPEG, `-v error -nostdin ${tone} ${to}`.split(' '), { stdio: 'inherit' });
}

function timeOf(each: number[][]): number {
  return each.flat().reduce((sum, processId) => sum + processorTime(processId), 0);
}
