/*
 * Runs the practice broadcast as a process of its own, interrupts it once it has recorded for a
 * while, and then compares three accounts of the same sound: the frame count in its log, the
 * recorded file and the file of what was streamed. The files are read after the process has
 * closed, so nothing is still being written.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { expect, onTestFinished, test } from 'vitest';
import { readAdtsFrames } from '../shell/shared/sound/adts.ts';
import { temporaryFolder } from '../testing/temporaryFolder.ts';
import { until } from '../testing/until.ts';

const DRIVER = join(import.meta.dirname, '..', 'practice', 'broadcast', 'main.ts');

test('a whole broadcast is recorded and sent to its last frame, and then its recording is', async () => {
  const folder = temporaryFolder();
  const broadcast = spawn(process.execPath, [DRIVER, folder], {
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  onTestFinished(() => void broadcast.kill('SIGKILL'));
  let said = '';
  broadcast.stdout.on('data', (words: Buffer) => void (said += words.toString()));
  // A "recorded 1" does not match, so the wait lasts until a count from 2 to 9 is printed.
  await until('two seconds of recording', () => /recorded [2-9]/.test(said));
  broadcast.kill('SIGINT');
  expect(await once(broadcast, 'close')).toEqual([0, null]);
  expect(said).toMatch(/^It was joined, checked and sent, \d+ bytes, to /m);
  const recording = /^The recording is in (.*)$/m.exec(said)?.[1] ?? '';

  const log = readFileSync(join(folder, 'capture.log'), 'utf8');
  expect(log).not.toMatch(/ACCOUNTED|AGREE|FAILED/);
  // Without such a line in the log this is NaN, which fails the next expectation.
  const claimed = Number(/the recording: (\d+) frames in 1 parts/.exec(log)?.[1]);
  // At 1024 samples a frame and 48,000 samples a second, 90 frames are 1.92 seconds.
  expect(claimed).toBeGreaterThan(90);

  const part = join(recording, 'part-1.aac');
  expect(await packetsIn(part)).toBe(claimed);
  const recorded = readAdtsFrames(readFileSync(part));
  expect(recorded).toMatchObject({ bytesSkipped: 0, bytesLeftOver: 0 });
  // Before the room there was the silence of a meeting that has not begun.
  const streamed = readAdtsFrames(readFileSync(join(folder, 'streamed', 'practice-1.aac')));
  // Counted from the end, so a last frame missing from the stream would shift every pair and fail.
  expect(streamed.frames.slice(-claimed)).toEqual(recorded.frames);
});

async function packetsIn(file: string): Promise<number> {
  const asked = ['-v', 'error', '-count_packets', '-show_entries', 'stream=nb_read_packets'];
  const ffprobe = spawn('ffprobe', [...asked, '-of', 'csv=p=0', file]);
  return Number(await text(ffprobe.stdout));
}
