/*
 * Runs the start script as a process of its own, with no display to open a window on, and judges
 * it by what it prints and how it exits. Both tests wait for a certain text, send SIGINT as Ctrl-C
 * would, and then look at the whole output.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { statSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { temporaryFolder } from '../testing/temporaryFolder.ts';
import { until } from '../testing/until.ts';

const START = join(import.meta.dirname, '..', 'scripts', 'start', 'main.ts');

/** Waits until the output has this text, and gives all that was said by then. */
async function startWithoutADisplay(wanted: RegExp) {
  const started = spawn(process.execPath, [START, temporaryFolder()], {
    stdio: ['ignore', 'pipe', 'inherit'],
    env: { ...process.env, DISPLAY: '', WAYLAND_DISPLAY: '' },
  });
  onTestFinished(() => void started.kill('SIGKILL'));
  let said = '';
  started.stdout.on('data', (words: Buffer) => void (said += words.toString()));
  // The pattern is tried on all the output so far, as a chunk can end in the middle of a line.
  await until(String(wanted), () => wanted.test(said), 90_000);
  return { started, said: () => said };
}

test('without a display, Ctrl-C during the sign-in puts nothing on air', async () => {
  const { started, said } = await startWithoutADisplay(/an officer is played/);
  started.kill('SIGINT');
  // 'close' comes once the output has ended too, so said() is complete below. The pair is the exit
  // code and the signal: 0 and null mean that it ended by itself.
  expect(await once(started, 'close')).toEqual([0, null]);
  expect(said()).not.toContain('on air');
});

test('without a display, a whole broadcast is told in the terminal, and Ctrl-C ends it in order', async () => {
  const { started, said } = await startWithoutADisplay(/^Live, on air .* recorded [2-9]/m);
  const [, address = ''] = /same screens at (\S+)$/m.exec(said()) ?? [];
  expect(await (await fetch(address)).text()).toContain('<title>Ondraval');

  started.kill('SIGINT');
  expect(await once(started, 'close')).toEqual([0, null]);
  for (const whose of [
    "This device's recording was joined",
    "The archive has the streaming server's",
  ]) {
    const [, path = ''] = new RegExp(`^${whose}: (.*)$`, 'm').exec(said()) ?? [];
    // If the line was not found, path is empty and statSync throws, which fails the test as well.
    expect(statSync(path).size).toBeGreaterThan(10_000);
  }
});
