/**
 * A live broadcast published over loopback, beside ffmpeg publishing the same file to the same server
 * at the same time: the processor time that each goes on taking, its start apart.
 *
 * Ondraval's frames come from a process that does nothing but play the file out, so its other threads
 * are the publishing: the sending thread, and the runtime's own helpers. ffmpeg does both in one.
 */
import { type ChildProcess, execFileSync, fork, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import {
  BITS_A_SECOND,
  SAMPLE_RATE,
  SAMPLES_IN_A_FRAME,
} from '../programs/shared/sound/soundFormat.ts';
import { processorTime, processorTimeOfTheMainThread } from './measuring/processorTime.ts';

const SECONDS_TO_WARM_UP = 15;
const SECONDS_MEASURED = 60;
/** Several of each run at once, as the machine's other work slows now one and now another. */
const OF_EACH_AT_ONCE = 4;

const FFMPEG = process.env['ONDRAVAL_FFMPEG'] || 'ffmpeg';

export async function run(): Promise<void> {
  const folder = mkdtempSync(join(tmpdir(), 'ondraval-bench-'));
  const file = join(folder, 'council.aac');
  const seconds = SECONDS_TO_WARM_UP + SECONDS_MEASURED + 15;
  const sound = `anoisesrc=r=${SAMPLE_RATE}:c=pink:d=${seconds}`;
  const encode = `-v error -f lavfi -i ${sound} -ac 1 -c:a aac -b:a ${BITS_A_SECOND} ${file}`;
  execFileSync(FFMPEG, encode.split(' '));

  const programs: ChildProcess[] = [];
  const start = (program: ChildProcess) => {
    programs.push(program);
    return program;
  };
  try {
    const server = start(fork(join(import.meta.dirname, 'publishing/server.ts')));
    const [port] = (await once(server, 'message')) as [number];
    const playOut = (to: number) =>
      start(fork(join(import.meta.dirname, 'publishing/byOndraval.ts'), [file, String(to)]));
    const playOutByFfmpeg = (_: unknown, at: number) => {
      const address = `rtmp://127.0.0.1:${port}/live/ffmpeg${at}`;
      const how = `-v error -nostdin -re -i ${file} -c copy -f flv ${address}`;
      return start(spawn(FFMPEG, how.split(' '), { stdio: 'inherit' }));
    };
    const each = { length: OF_EACH_AT_ONCE };
    const publishing = Array.from(each, () => playOut(port));
    const playingOnly = Array.from(each, () => playOut(0));
    const ffmpeg = Array.from(each, playOutByFfmpeg);

    const timesTaken = () => ({
      thread: mean(publishing, (id) => processorTime(id) - processorTimeOfTheMainThread(id)),
      main: mean(publishing, processorTimeOfTheMainThread),
      mainPlayingOnly: mean(playingOnly, processorTimeOfTheMainThread),
      ffmpeg: mean(ffmpeg, processorTime),
    });
    await setTimeout(SECONDS_TO_WARM_UP * 1000);
    const before = timesTaken();
    await setTimeout(SECONDS_MEASURED * 1000);
    const after = timesTaken();

    server.send('how many frames?');
    const [frames] = (await once(server, 'message')) as [number[]];
    const due = (SECONDS_MEASURED * SAMPLE_RATE) / SAMPLES_IN_A_FRAME;
    if (frames.length !== 2 * OF_EACH_AT_ONCE || frames.some((count) => count < due)) {
      throw new Error(`not everything was published: ${frames.join(', ')} frames`);
    }

    const aSecond = (what: keyof typeof before) => (after[what] - before[what]) / SECONDS_MEASURED;
    const whole = (what: 'thread' | 'ffmpeg') =>
      row(aSecond(what), before[what] - aSecond(what) * SECONDS_TO_WARM_UP);
    console.table({
      'ffmpeg -re -c copy -f flv': whole('ffmpeg'),
      'the sending thread (aim: no more than ffmpeg)': whole('thread'),
      'handing it the frames': row(aSecond('main') - aSecond('mainPlayingOnly')),
    });
  } finally {
    for (const program of programs) program.kill();
    rmSync(folder, { recursive: true });
  }
}

function row(running: number, start?: number) {
  return {
    'processor, ms a second': running.toFixed(1),
    'to start, ms': start?.toFixed(0) ?? '',
  };
}

function mean(programs: ChildProcess[], timeOf: (processId: number) => number): number {
  const times = programs.map(({ pid }) => timeOf(pid ?? 0));
  return times.reduce((sum, time) => sum + time, 0) / times.length;
}
