/*
 * Runs the lock in separate Node.js processes, as only a process that really gets killed shows
 * whether its name is free again.
 */
import { execFileSync, spawn } from 'node:child_process';
import { once } from 'node:events';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { temporaryFolder } from '../../../../testing/temporaryFolder.ts';

const ONE_COPY = join(import.meta.dirname, 'oneCopy.ts');

/**
 * The platform is handed over explicitly, so both ways of naming the socket run on one computer.
 */
const takesIt = (folder: string, platform: string) =>
  `import { takeTheOneCopyLock } from ${JSON.stringify(ONE_COPY)};
   const isTheOne = takeTheOneCopyLock(${JSON.stringify(folder)}, () => {}, '${platform}');
   process.stdout.write(String(isTheOne));`;

test.each(['linux', 'darwin'])(
  'on %s a second copy is refused while the first runs, and not once that was killed',
  async (platform) => {
    const script = takesIt(temporaryFolder(), platform);
    const runs = ['--input-type=module', '-e'];
    const startAnother = () => execFileSync(process.execPath, [...runs, script]).toString();
    // The lock's socket is unreferenced and keeps no process running, so the interval does.
    const first = spawn(process.execPath, [...runs, `${script} setInterval(() => {}, 1000);`]);
    onTestFinished(() => void first.kill('SIGKILL'));
    expect(String(await once(first.stdout, 'data'))).toBe('true');
    expect(startAnother()).toBe('false');
    // SIGKILL leaves no time to tidy up, so under "darwin" the next start meets a leftover socket
    // file.
    first.kill('SIGKILL');
    await once(first, 'exit');
    expect(startAnother()).toBe('true');
  },
);
