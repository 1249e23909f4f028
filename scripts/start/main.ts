/**
 * Runs Ondraval with a practice council until Ctrl-C, all on this computer: in a window, or, where
 * none can be shown, as a whole broadcast followed in the terminal. Its files stay in run/practice
 * until the next start, or in the new folder that a first argument names.
 */
import { rmSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { takeTheOneCopyLock } from '../../programs/main/runtime/chromium/oneCopy.ts';
import { HAS_A_DISPLAY } from '../startTheApplication.ts';
import { broadcastInTheTerminal } from './inTheTerminal.ts';
import { practiseInAWindow } from './inAWindow.ts';

const PROJECT = join(import.meta.dirname, '..', '..');

const OWN_FOLDER = join(PROJECT, 'run', 'practice');

const [, , given] = process.argv;
if (given === undefined) {
  if (!takeTheOneCopyLock(OWN_FOLDER, () => {})) {
    console.error('Ondraval has already been started from here. Press Ctrl-C there first.');
    process.exit(1);
  }
  rmSync(OWN_FOLDER, { recursive: true, force: true });
}
const folder = resolve(given ?? OWN_FOLDER);

if (process.platform !== 'linux' || HAS_A_DISPLAY) await practiseInAWindow(folder);
else await broadcastInTheTerminal(folder);
