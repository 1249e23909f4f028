/**
 * Starts the application that a folder holds, in Electron where that can be had and shown, else in
 * Chromium. A terminal's Ctrl-C reaches it too, and it may have something to finish first.
 */
import { type ChildProcess, spawn } from 'node:child_process';
import { createWriteStream } from 'node:fs';
import { createRequire } from 'node:module';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import type { Readable } from 'node:stream';
import { WITH_ITS_FACE } from '../testing/screens/fonts.ts';

/** A logged line begins with its time. */
const A_LOGGED_LINE = /^\d{4}-\d\d-\d\dT/;

/** True on a Linux that can show a window. */
export const HAS_A_DISPLAY = Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY);

export function startTheApplication(
  folder: string,
  itsArguments: readonly string[],
  environment: Readonly<Record<string, string>> = {},
  /**
   * A file for the application's log. In the terminal, it would soon push what a person needs out
   * of sight.
   */
  logFile: string | null = null,
): ChildProcess {
  const electron = canShowElectron() ? electronsProgram() : null;
  const [program, main] =
    electron === null
      ? [process.execPath, join(folder, 'out', 'mainOverChromium.js')]
      : [electron, folder];
  const child = spawn(program, [main, ...itsArguments], {
    stdio: ['inherit', logFile === null ? 'inherit' : 'pipe', 'inherit'],
    env: { ...process.env, ...WITH_ITS_FACE, ...environment },
  });
  if (child.stdout && logFile !== null) keepTheLogApart(child.stdout, logFile);
  process.on('SIGINT', () => {});
  process.on('SIGTERM', () => child.kill('SIGTERM'));
  return child;
}

function keepTheLogApart(output: Readable, logFile: string): void {
  const log = createWriteStream(logFile);
  createInterface(output).on('line', (line) => {
    if (A_LOGGED_LINE.test(line)) log.write(`${line}\n`);
    else console.log(line);
  });
}

/** On Linux, Electron needs a display, and refuses to run for root. */
function canShowElectron(): boolean {
  return process.platform !== 'linux' || (HAS_A_DISPLAY && process.getuid?.() !== 0);
}

/** Finds Electron's program, which its package downloads the first time. */
function electronsProgram(): string | null {
  try {
    return createRequire(import.meta.url)('electron') as string;
  } catch (error) {
    console.error(`Electron can't be had: ${String(error)}`);
    return null;
  }
}
