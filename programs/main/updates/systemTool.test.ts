/*
 * Runs real processes through both runners, to fix how an exit code, a failed start, the time
 * limit and too much output are each told.
 */
import { expect, test } from 'vitest';
import { runTool, runToolAtOnce } from './systemTool.ts';

const NODE = process.execPath;
const SOON = { withinMilliseconds: 10_000 };

test('what a tool says and how it ended is told, also when it failed', async () => {
  const program = "console.log('out'); console.error('err'); process.exitCode = 3";
  expect(await runTool(NODE, ['-e', program], SOON)).toEqual({
    code: 3,
    out: 'out\n',
    err: 'err\n',
  });
  // The synchronous runner ignores the tool's output, so the exit code as text is all it can tell.
  expect(runToolAtOnce(NODE, ['-e', program], 10_000)).toBe('3');
  expect(runToolAtOnce(NODE, ['-e', ''], 10_000)).toBeNull();
});

test('a tool that is not there, hangs or never stops talking fails', async () => {
  const hang = ['-e', 'setInterval(() => {}, 1000)'];
  await expect(runTool('/no/such/tool', [], SOON)).rejects.toThrow('ENOENT');
  await expect(runTool(NODE, hang, { withinMilliseconds: 200 })).rejects.toThrow(
    'did not end within 200 ms',
  );
  // This tool writes without end, so it reaches the output limit long before the ten seconds are
  // over.
  await expect(runTool('/usr/bin/yes', [], SOON)).rejects.toThrow('maxBuffer');
  expect(runToolAtOnce('/no/such/tool', [], 200)).toContain('ENOENT');
  expect(runToolAtOnce(NODE, hang, 200)).toContain('ETIMEDOUT');
});
