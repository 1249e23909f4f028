/**
 * Starts the application as it was built, with the arguments given: in Electron where that can be had
 * and shown, else in a Chromium without a window of its own.
 */
import { spawn } from 'node:child_process';
import { createRequire } from 'node:module';
import { join } from 'node:path';

const PROJECT = join(import.meta.dirname, '..');
const OVER_CHROMIUM = join(PROJECT, 'out', 'mainOverChromium.js');

const electron = canShowElectron() ? electronsProgram() : null;
const [program, main] = electron === null ? [process.execPath, OVER_CHROMIUM] : [electron, PROJECT];
const child = spawn(program, [main, ...process.argv.slice(2)], { stdio: 'inherit' });
child.once('exit', (code) => process.exit(code ?? 1));
// A terminal's Ctrl-C reaches the application too, which may have something to finish first.
process.on('SIGINT', () => {});
process.on('SIGTERM', () => child.kill('SIGTERM'));

/** On Linux it wants a display, and refuses to run for root. */
function canShowElectron(): boolean {
  const hasADisplay = Boolean(process.env.DISPLAY ?? process.env.WAYLAND_DISPLAY);
  return process.platform !== 'linux' || (hasADisplay && process.getuid?.() !== 0);
}

/** Its package downloads it the first time. */
function electronsProgram(): string | null {
  try {
    return createRequire(import.meta.url)('electron') as string;
  } catch (error) {
    console.error(`Electron can't be had: ${String(error)}`);
    return null;
  }
}
