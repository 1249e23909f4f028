/*
 * Starts two processes that write to the same log at once, then reads each file in the folder and
 * counts the distinct lines, so that a lost, torn or mixed line fails the test.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../testing/temporaryFolder.ts';

const LINES = 100_000;
const A_LINE = /^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d\.\d{3}Z (one|other) (\d+) \.+$/;

test('two processes write to one log, and every line of either is there and whole', async () => {
  const folder = temporaryFolder();
  const program = join(import.meta.dirname, 'writeLogLines.ts');
  const exits = ['one', 'other'].map((name) =>
    once(
      spawn(process.execPath, [program, join(folder, 'capture.log'), name, String(LINES)], {
        stdio: 'inherit',
      }),
      'exit',
    ),
  );
  expect(await Promise.all(exits)).toEqual([
    [0, null],
    [0, null],
  ]);

  const seen = new Set<string>();
  for (const log of readdirSync(folder)) {
    const lines = readFileSync(join(folder, log), 'utf8').split('\n');
    // The text ends in a line break, so the last piece after splitting is empty. Anything else
    // there is an unfinished line.
    expect(lines.pop()).toBe('');
    for (const line of lines) {
      const [, name, number] = A_LINE.exec(line) ?? [];
      // The dots fill each line up to 85 characters: 'one 7' after the 24 of the time leaves 54
      // dots.
      if (line.length !== 85 || name === undefined) throw new Error(`not a whole line: ${line}`);
      seen.add(`${name} ${number}`);
    }
  }
  // A set counts a repeated line once, so doubles cannot make up for lost ones.
  expect(seen.size).toBe(2 * LINES);
});
