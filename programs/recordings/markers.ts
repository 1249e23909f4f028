/**
 * Empty files that mark what a recording's notes can't say when the disk is full: it still takes an
 * empty file.
 */
import { open, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { codeOf, messageOf } from '../shared/errors.ts';

/**
 * Marks that Stop was pressed, and whether it confirmed every part or left out the unconfirmed ones
 * at the end.
 */
export type StopMarker = 'stopped' | 'stoppedLeavingOut';

const FILE_NAMES: Record<StopMarker, string> = {
  stopped: 'stopped',
  stoppedLeavingOut: 'stopped-leaving-out',
};
const SOUND_IS_MISSING_FILE_NAME = 'sound-missing';

export async function markTheStop(
  folder: string,
  stopConfirmsEveryPart: boolean,
  log: (line: string) => void,
): Promise<boolean> {
  const marker = stopConfirmsEveryPart ? 'stopped' : 'stoppedLeavingOut';
  try {
    await leaveAnEmptyFile(join(folder, FILE_NAMES[marker]));
    return true;
  } catch (error) {
    log(`nor could the recording be marked as stopped: ${messageOf(error)}`);
    return false;
  }
}

/** Fails for a folder that cannot be looked in, which must not count as one without a Stop. */
export async function stopMarkerIn(folder: string): Promise<StopMarker | null> {
  for (const marker of ['stopped', 'stoppedLeavingOut'] as const) {
    if (await isAFile(join(folder, FILE_NAMES[marker]))) return marker;
  }
  return null;
}

/** Marks that Wowza got some sound live that the disk did not take. */
export function markThatSoundIsMissing(folder: string): Promise<void> {
  return leaveAnEmptyFile(join(folder, SOUND_IS_MISSING_FILE_NAME));
}

export function isMarkedThatSoundIsMissing(folder: string): Promise<boolean> {
  return isAFile(join(folder, SOUND_IS_MISSING_FILE_NAME));
}

async function leaveAnEmptyFile(path: string): Promise<void> {
  const file = await open(path, 'a');
  try {
    await file.sync();
  } finally {
    await file.close();
  }
}

/** Fails for a path that cannot be looked at. */
async function isAFile(path: string): Promise<boolean> {
  try {
    return (await stat(path)).isFile();
  } catch (error) {
    if (codeOf(error) === 'ENOENT' || codeOf(error) === 'ENOTDIR') return false;
    throw error;
  }
}
