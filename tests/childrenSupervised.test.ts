import { fork, type ChildProcess as Forked } from 'node:child_process';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import {
  createCaptureWatch,
  MESSAGE_CAPTURE_NOT_ANSWERING,
} from '../programs/main/children/captureWatch.ts';
import { createFinishingWatch } from '../programs/main/children/finishingWatch.ts';
import type { StartAChildProcess } from '../programs/main/runtime/desktopRuntime.ts';
import { realTimers, type Timers } from '../tools/timers.ts';
import { FFMPEG } from '../testing/sound/decodedSound.ts';
import { temporaryFolder } from '../testing/temporaryFolder.ts';
import { until } from '../testing/until.ts';

const PROJECT = join(import.meta.dirname, '..');
const OUT = join(PROJECT, 'out');
const TIMES_AS_FAST = 3;
const CONDITION = { onBattery: true, batteryPercent: 80, thermalState: null };

const timers: Timers = {
  after: (milliseconds, callback) => realTimers.after(milliseconds / TIMES_AS_FAST, callback),
};

/** The built processes under their watches, joined as in the main process. */
function startBoth(runFolder: string) {
  const lines: string[] = [];
  const forked: Forked[] = [];
  const log = (line: string) => void lines.push(line);
  const startAChildProcess: StartAChildProcess = (file, processArguments) => {
    const child = fork(file, processArguments, {
      env: { ...process.env, ONDRAVAL_FFMPEG: FFMPEG, ONDRAVAL_INPUT: 'testTone' },
    });
    forked.push(child);
    return {
      processId: () => child.pid ?? null,
      on: (event, listener) => void child.on(event === 'spawned' ? 'spawn' : event, listener),
      post(message) {
        if (!child.connected) throw new Error('its line has closed');
        // Without this callback, a failure to send would be thrown where nobody catches it.
        child.send(message as object, undefined, undefined, () => {});
      },
      end: () => void child.kill(),
    };
  };
  onTestFinished(() => {
    captureWatch.end();
    for (const child of forked) child.kill('SIGKILL');
  });

  const captureWatch = createCaptureWatch({
    startTheProcess: () =>
      startAChildProcess(
        join(OUT, 'capture.js'),
        [`--run-folder=${runFolder}`, `--sounds-folder=${join(PROJECT, 'sounds')}`],
        'Ondraval capture',
      ),
    tellTheScreens: { status() {}, level() {} },
    statusChanged() {},
    heldChanged: () => finishingWatch.heldChanged(),
    showTheWindow() {},
    log,
    timers,
  });
  const finishingWatch = createFinishingWatch({
    startTheProcess: () =>
      startAChildProcess(
        join(OUT, 'finish.js'),
        [`--run-folder=${runFolder}`],
        'Ondraval finishing',
      ),
    whatTheCaptureHolds: captureWatch.held,
    recordingsChanged() {},
    log,
    vorbelsAddress: 'https://vorbels.example',
    developmentRun: true,
    timers,
  });
  captureWatch.start();
  finishingWatch.start();
  const timesSaid = (text: string) => lines.filter((line) => line.includes(text)).length;
  return {
    captureWatch,
    finishingWatch,
    lines,
    last: (program: string) =>
      forked.findLast(({ spawnargs }) => spawnargs.includes(join(OUT, program))),
    said: (text: string, times = 1) => until(text, () => timesSaid(text) >= times),
  };
}

test('both processes are told what they must know, and come back from a kill and a standstill', async () => {
  const { captureWatch, finishingWatch, lines, last, said } = startBoth(temporaryFolder());
  /** From a capture process's start to its first status, the recordings are not listed. */
  const isListed = async () => {
    const answer = await finishingWatch.recordings();
    return answer.ok && answer.recordings.some(({ council }) => council === 'abc');
  };
  captureWatch.power('suspend', Date.now(), 1);
  captureWatch.condition(CONDITION);
  captureWatch.ways({ 'vorbels.example:443': 'DIRECT' });
  await said('the capture process is ready');
  await said('the ways from the main process: vorbels.example:443 DIRECT');
  const place = (text: string) => lines.findIndex((line) => line.includes(text));
  const told = ["says the computer's suspend", "the computer's condition is", 'the ways from'];
  expect(told.map(place)).toEqual(told.map(place).sort((one, other) => one - other));
  expect(place("says the computer's suspend")).toBeGreaterThan(-1);

  expect(await captureWatch.ask({ call: 'recordOnly', council: 'abc' })).toEqual({ ok: true });
  await until('sound', () => captureWatch.latestStatus().recordedSeconds > 0);
  await said('the finishing process is ready');

  last('capture.js')?.kill('SIGKILL');
  await said('the capture process has ended with code null, while recordingOnly');
  await said('the capture process is ready', 2);
  await until('the recording to be listed', isListed);

  last('capture.js')?.kill('SIGSTOP');
  const notAnswered = { ok: false, message: MESSAGE_CAPTURE_NOT_ANSWERING };
  expect(await captureWatch.ask({ call: 'holdMute' })).toEqual(notAnswered);
  expect(await captureWatch.startAgain()).toEqual({ ok: true });
  await said('and is ended by force');
  await said('the capture process is ready', 3);

  last('finish.js')?.kill('SIGKILL');
  await said('the finishing process is ready', 2);
  await until('the recording to be listed again', isListed);
});
