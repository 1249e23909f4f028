/**
 * Runs several of this project's npm scripts at the same time, and shows each one's output once it
 * is over:
 *
 *     node scripts/sideBySide.ts check build
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';

await Promise.all(process.argv.slice(2).map(run));

async function run(command: string): Promise<void> {
  const child = spawn('npm', ['run', '--silent', command], {
    stdio: ['ignore', 'pipe', 'pipe'],
    shell: process.platform === 'win32',
  });
  const said: Buffer[] = [];
  for (const output of [child.stdout, child.stderr]) {
    output.on('data', (words: Buffer) => void said.push(words));
  }
  const [code] = (await once(child, 'close')) as [number | null];
  process.stdout.write(Buffer.concat(said));
  if (code === 0) return;
  console.error(`npm run ${command} failed.`);
  process.exitCode = 1;
}
