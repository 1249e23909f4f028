/*
 * Starts recording processes, kills each at a random moment and compares what its notes and parts
 * hold with the frame numbers it had printed. Six workers share one list of folders until it is
 * empty, which bounds how many processes run at once. The random wait begins at the first number
 * printed, when the first notes are already on the disk.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { readNotes } from '../../programs/recordings/recordingNotes.ts';
import { readAdtsFrames } from '../../programs/shared/sound/adts.ts';
import { millisecondsBeforeFrame } from '../../programs/shared/sound/soundFormat.ts';
import { temporaryFolder } from '../../testing/temporaryFolder.ts';

const KILLS = 30;
const AT_ONCE = 6;
const RUNS_FOR_AT_MOST_MILLISECONDS = 400;

test('a kill at any moment leaves whole notes, and costs under a second of sound', async () => {
  const folders = Array.from({ length: KILLS }, temporaryFolder);
  const lost: number[] = [];
  async function killOneAfterAnother(): Promise<void> {
    for (let folder = folders.pop(); folder !== undefined; folder = folders.pop()) {
      lost.push(await millisecondsLostByAKill(folder));
    }
  }
  await Promise.all(Array.from({ length: AT_ONCE }, killOneAfterAnother));
  expect(lost).toHaveLength(KILLS);
  expect(Math.max(...lost)).toBeLessThan(1000);
});

async function millisecondsLostByAKill(folder: string): Promise<number> {
  const program = join(import.meta.dirname, 'recordUntilKilled.ts');
  const child = spawn(process.execPath, [program, folder], {
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  let said = '';
  child.stdout.on('data', (numbers: Buffer) => (said += numbers.toString()));
  await once(child.stdout, 'data');
  await setTimeout(Math.random() * RUNS_FOR_AT_MOST_MILLISECONDS);
  child.kill('SIGKILL');
  // Unlike `exit`, `close` comes after the pipe has been read to its end, so `said` is complete.
  await once(child, 'close');

  const notes = await readNotes(folder);
  const numbers = (notes?.parts ?? []).flatMap(({ file }) => numbersIn(join(folder, file)));
  // The numbers must run 0, 1, 2 and so on: sound may be missing at the end, but never in between.
  expect(numbers).toEqual([...numbers.keys()]);
  // Judged by the frames it had made, as a busy computer can hold the process up long before the
  // kill.
  const made = Number(said.trimEnd().split('\n').at(-1)) + 1;
  // If the last number said is 40, then 41 frames were made. With 35 found in the parts, six are
  // lost, about 128 ms.
  return millisecondsBeforeFrame(made) - millisecondsBeforeFrame(numbers.length);
}

function numbersIn(path: string): number[] {
  return readAdtsFrames(readFileSync(path)).frames.map((sound) =>
    Number(Buffer.from(sound).toString()),
  );
}
