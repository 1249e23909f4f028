/** What becomes of a checked installer: whether it may replace this copy, and how it is run. */
import { spawn } from 'node:child_process';
import { access, mkdtemp, rmdir } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, isAbsolute, join, relative, sep } from 'node:path';
import { runToolAtOnce } from '../systemTool.ts';
import { systemProgram } from './signedFacts.ts';

/** The installer puts this file beside the program. */
const UNINSTALLER = 'Uninstall Ondraval.exe';
const UPDATED = '--updated';

const RUN_ONCE_KEY = 'HKCU\\Software\\Microsoft\\Windows\\CurrentVersion\\RunOnce';
/** With the "!", Windows forgets the command only once it has run to its end. */
const RUN_AGAIN = '!OndravalUpdate';
const REGISTRY_WITHIN_MILLISECONDS = 5000;

const DO_NOT_RUN_AGAIN = ['delete', RUN_ONCE_KEY, '/v', RUN_AGAIN, '/f'];

/** Null, or a sentence: the installer replaces only a copy that this person installed themselves. */
export async function whyItCannotBeInstalledOver(
  program: string,
  localAppData: string | undefined,
): Promise<string | null> {
  const folder = dirname(program);
  if (!localAppData || !isInside(localAppData, folder)) {
    return `it is not in this person's own programs folder (${folder}); ask the council's IT team to install the new version`;
  }
  if (!(await succeeds(access(join(folder, UNINSTALLER))))) {
    return `it was not put there by the installer: there is no ${UNINSTALLER} in ${folder}`;
  }
  return (await succeeds(writeTo(folder))) ? null : `this person cannot write to ${folder}`;
}

function isInside(outer: string, folder: string): boolean {
  const way = relative(outer, folder);
  return way !== '..' && !way.startsWith(`..${sep}`) && !isAbsolute(way);
}

/** Node.js calls every folder on Windows writable, so this tries it. */
async function writeTo(folder: string): Promise<void> {
  await rmdir(await mkdtemp(join(folder, 'update-')));
}

async function succeeds(work: Promise<void>): Promise<boolean> {
  return work.then(
    () => true,
    () => false,
  );
}

/**
 * The installer removes the old copy before it puts the new one in its place. If it is cut short in
 * between, by a power cut for example, no application is left. So Windows is asked to run it again
 * at this person's next sign-in. Gives what went wrong, or null.
 */
export function runAgainIfCutShort(
  installer: string,
  environment: NodeJS.ProcessEnv,
): string | null {
  const command = `"${installer}" /S ${UPDATED}`;
  const add = ['add', RUN_ONCE_KEY, '/v', RUN_AGAIN, '/t', 'REG_SZ', '/d', command, '/f'];
  return registry(add, environment);
}

export function doNotRunAgain(environment: NodeJS.ProcessEnv): void {
  // There is mostly nothing to take back, which the tool calls a failure.
  registry(DO_NOT_RUN_AGAIN, environment);
}

function registry(toolArguments: readonly string[], environment: NodeJS.ProcessEnv): string | null {
  const program = systemProgram(environment, 'reg.exe');
  return runToolAtOnce(program, toolArguments, REGISTRY_WITHIN_MILLISECONDS);
}

/** The installer shows its progress, outlives the application and opens the new one at its end. */
export function startInstaller(installer: string, failed: (error: Error) => void): void {
  const child = spawn(installer, [UPDATED], {
    detached: true,
    stdio: 'ignore',
    // The installer replaces the application's own folder, so it must not run in it.
    cwd: tmpdir(),
  });
  child.on('error', failed);
  if (child.pid === undefined) throw new Error('the installer did not start');
  child.unref();
}
