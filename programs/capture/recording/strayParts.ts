/**
 * Moves files aside that have the names of parts still to be made. The notes do not name these
 * files, but their sound may exist nowhere else, so none is ever removed.
 */
import { join } from 'node:path';
import { codeOf, messageOf } from '../../shared/errors.ts';
import type { RecorderFileSystem } from './partFile.ts';

/** Capitals make no difference: many disks take Part-4.aac and part-4.aac for one file. */
const PART_FILE_NAME = /^part-([1-9][0-9]*)\.aac$/i;

export type StrayPartsListener = {
  log(line: string): void;
  /** Called every time the folder is looked through: the listener logs each obstacle only once. */
  inTheWay(what: string, line: string): void;
};

/** Gives whether the folder is now free for parts from `firstPartNumber` on. */
export async function moveStraysAside(
  folder: string,
  firstPartNumber: number,
  fileSystem: RecorderFileSystem,
  clockMilliseconds: () => number,
  listener: StrayPartsListener,
): Promise<boolean> {
  let names: string[];
  try {
    names = await fileSystem.namesIn(folder);
  } catch (error) {
    // There is no folder: making the part's file will fail, and say so.
    if (codeOf(error) === 'ENOENT') return true;
    listener.inTheWay(
      folder,
      `the folder could not be looked in for parts the notes do not name, so nothing is recorded until it can: ${messageOf(error)}`,
    );
    return false;
  }
  let isClear = true;
  for (const name of names) {
    const number = PART_FILE_NAME.exec(name)?.[1];
    if (number === undefined || Number(number) < firstPartNumber) continue;
    const found = `found ${name} already there, which the notes do not name: `;
    try {
      const aside = await moveAside(folder, name, fileSystem, clockMilliseconds());
      listener.log(`${found}moved aside as ${aside}`);
    } catch (error) {
      isClear = false;
      listener.inTheWay(
        name,
        `${found}it could not be moved aside, so nothing is recorded until it is: ${messageOf(error)}`,
      );
    }
  }
  return isClear;
}

/** Renames a file in its folder, and gives the name that it bears now. */
export async function moveAside(
  folder: string,
  name: string,
  fileSystem: RecorderFileSystem,
  clockMilliseconds: number,
): Promise<string> {
  const taken = await fileSystem.namesIn(folder);
  const first = `${name}.stray-${clockMilliseconds}`;
  let aside = first;
  for (let next = 2; taken.includes(aside); next += 1) aside = `${first}-${next}`;
  await fileSystem.rename(join(folder, name), join(folder, aside));
  return aside;
}
