/**
 * The empty file that says Stop was pressed, for a recording whose notes could no longer be
 * written: a full disk still takes an empty file.
 */
import { open, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { codeOf, messageOf } from '../shared/errors.ts';

/** Whether the Stop confirmed every part, or left out the unconfirmed ones at the end. */
export type StopMarker = 'stopped' | 'stoppedLeavingOut';

const FILE_NAMES: Record<StopMarker, string> = {
  stopped: 'stopped',
  stoppedLeavingOut: 'stopped-leaving-out',
};

export async function markTheStop(
  folder: string,
  stopConfirmsEveryPart: boolean,
  log: (line: string) => void,
): Promise<boolean> {
  const marker = stopConfirmsEveryPart ? 'stopped' : 'stoppedLeavingOut';
  try {
    const file = await open(join(folder, FILE_NAMES[marker]), 'a');
    try {
      await file.sync();
    } finally {
      await file.close();
    }
    return true;
  } catch (error) {
    log(`nor could the recording be marked as stopped: ${messageOf(error)}`);
    return false;
  }
}

/** Fails for a folder that cannot be looked in: it never counts as one without a Stop. */
export async function stopMarkerIn(folder: string): Promise<StopMarker | null> {
  for (const marker of ['stopped', 'stoppedLeavingOut'] as const) {
    if (await isAFile(join(folder, FILE_NAMES[marker]))) return marker;
  }
  return null;
}

async function isAFile(path: string): Promise<boolean> {
  try {
    return (await stat(path)).isFile();
  } catch (error) {
    if (codeOf(error) === 'ENOENT' || codeOf(error) === 'ENOTDIR') return false;
    throw error;
  }
}
