import { closeSync, openSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { createHandTimers } from '../../../testing/handTimers.ts';
import { temporaryFolder } from '../../../testing/temporaryFolder.ts';
import { exitWithin, LINES_SAID_KEPT, startProgram, type ProgramExit } from './runningProgram.ts';

const script = (text: string, takesInput = false, errorLine: (line: string) => void = () => {}) =>
  startProgram(process.execPath, ['-e', text], takesInput, errorLine);

test('the exit comes after every byte, and every line is heard though only the last are kept', async () => {
  const heard: string[] = [];
  const program = script(
    `for (let n = 0; n < 500; n += 1) console.error('line ' + n);
     process.stdout.write(Buffer.alloc(3_000_000));`,
    false,
    (line) => heard.push(line),
  );
  let bytes = 0;
  program.standardOutput.on('data', (chunk: Buffer) => (bytes += chunk.length));
  expect(await program.exited).toEqual({ code: 0, signal: null });
  expect(bytes).toBe(3_000_000);
  expect(heard).toHaveLength(500);
  expect(program.linesSaid()).toEqual(heard.slice(-LINES_SAID_KEPT));
});

test('a program has its whole time after a sleep of the computer', async () => {
  const timers = createHandTimers();
  const exited = Promise.withResolvers<ProgramExit>();
  const exit = exitWithin(exited.promise, 900_000, timers);
  timers.pass(3_600_000);
  await new Promise(setImmediate);
  exited.resolve({ code: 0, signal: null });
  expect(await exit).toEqual({ code: 0, signal: null });
});

test('a killed program that is still being written to ends, and this process does not', async () => {
  const program = script('setInterval(() => {}, 1000)', true);
  expect(await exitWithin(program.exited, 50)).toBe(null);
  program.end();
  const writing = setInterval(() => program.standardInput?.write(Buffer.alloc(100_000)), 1);
  expect(await program.exited).toEqual({ code: null, signal: 'SIGKILL' });
  await new Promise((resolve) => setTimeout(resolve, 50));
  clearInterval(writing);
});

test.each(['is not there', 'is open for writing'])(
  'a program that %s is an exit, and ending it signals nobody',
  async (what) => {
    const path = join(temporaryFolder(), 'ffmpeg');
    if (what === 'is open for writing') {
      const held = openSync(path, 'w', 0o755);
      onTestFinished(() => closeSync(held));
    }
    const program = startProgram(path, [], true, () => {});
    // Whoever writes to it is told by the exit, and by nothing that would end this process.
    program.standardInput?.end('samples');
    program.end();
    expect(await program.exited).toEqual({
      code: null,
      signal: null,
      couldNotStart: expect.stringMatching(/^spawn /),
    });
    expect(program.processId).toBe(null);
  },
);
