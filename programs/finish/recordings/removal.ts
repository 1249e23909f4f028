/**
 * Removes a recording's folder from the computer. Nothing goes unless the folder really is one of
 * the recordings folder's own, with plain files in it and nothing else. It is renamed before its
 * first file goes. Otherwise, if another program held a file open, its finishing.json could be gone
 * and its notes still there, and a later run would send it again.
 */
import { lstat, readdir, realpath, rename, rmdir, unlink } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { isAnId } from '../../recordings/recordingsFolder.ts';
import { messageOf } from '../../shared/errors.ts';

/** Follows the id in the name of a folder that is no recording any more. */
export const BEING_REMOVED = '.removing';

export type Removal =
  | { done: 'removed' }
  /** What is left lies in the renamed folder, for a later run. */
  | { done: 'partLeft'; because: string }
  | { done: 'nothingRemoved'; because: string }
  /** The folder is not what it should be, or could not be looked at. Nothing was touched. */
  | { done: 'refused' };

export type RemovalDisk = {
  realpath(path: string): Promise<string>;
  lstat(path: string): Promise<{ isDirectory(): boolean }>;
  readdir(path: string, options: { withFileTypes: true }): Promise<FolderEntry[]>;
  rename(from: string, to: string): Promise<void>;
  unlink(path: string): Promise<void>;
  rmdir(path: string): Promise<void>;
};

type FolderEntry = { name: string; isFile(): boolean; isDirectory(): boolean };

const realDisk: RemovalDisk = { realpath, lstat, readdir, rename, unlink, rmdir };

export async function removeRecording(
  recordings: string,
  folder: string,
  disk: RemovalDisk = realDisk,
): Promise<Removal> {
  const id = basename(folder);
  const whereItIs = isAnId(id) ? await whereItReallyIs(recordings, folder, disk) : null;
  if (whereItIs === null) return { done: 'refused' };
  const beingRemoved = whereItIs + BEING_REMOVED;
  try {
    await disk.rename(whereItIs, beingRemoved);
  } catch (error) {
    return { done: 'nothingRemoved', because: messageOf(error) };
  }
  return removeWhatIsIn(beingRemoved, disk);
}

/** Finishes the removals that stopped part way. Gives each one's recording, and how it went now. */
export async function finishTheRemovalsLeft(
  recordings: string,
  disk: RemovalDisk = realDisk,
): Promise<{ id: string; removal: Removal }[]> {
  const entries = await disk.readdir(recordings, { withFileTypes: true }).catch(() => []);
  const removals: { id: string; removal: Removal }[] = [];
  for (const entry of entries) {
    if (!entry.isDirectory() || !entry.name.endsWith(BEING_REMOVED)) continue;
    const id = entry.name.slice(0, -BEING_REMOVED.length);
    if (!isAnId(id)) continue;
    const whereItIs = await whereItReallyIs(recordings, join(recordings, entry.name), disk);
    const removal: Removal =
      whereItIs === null ? { done: 'refused' } : await removeWhatIsIn(whereItIs, disk);
    removals.push({ id, removal });
  }
  return removals;
}

/**
 * Gives the folder's real path. Null unless it lies in the recordings folder itself, under its own
 * name, with only plain files in it.
 */
async function whereItReallyIs(
  recordings: string,
  folder: string,
  disk: RemovalDisk,
): Promise<string | null> {
  try {
    const whereItIs = await disk.realpath(folder);
    if (basename(whereItIs) !== basename(folder)) return null;
    if (dirname(whereItIs) !== (await disk.realpath(recordings))) return null;
    if (!(await disk.lstat(whereItIs)).isDirectory()) return null;
    const entries = await disk.readdir(whereItIs, { withFileTypes: true });
    return entries.every((entry) => entry.isFile()) ? whereItIs : null;
  } catch {
    return null;
  }
}

async function removeWhatIsIn(folder: string, disk: RemovalDisk): Promise<Removal> {
  try {
    for (const { name } of await disk.readdir(folder, { withFileTypes: true })) {
      await disk.unlink(join(folder, name));
    }
    await disk.rmdir(folder);
    return { done: 'removed' };
  } catch (error) {
    return { done: 'partLeft', because: messageOf(error) };
  }
}
