/**
 * Moves out of a recording's way the files that bear names of parts still to be made. The notes do
 * not name them, but their sound may exist nowhere else, so none is ever removed.
 */
import { join } from 'node:path';
import { codeOf, messageOf } from '../../shared/errors.ts';
import type { RecorderFileSystem } from './partFile.ts';

/** In any case of its letters: many disks take Part-4.aac and part-4.aac for one file. */
const PART_FILE_NAME = /^part-([1-9][0-9]*)\.aac$/i;

export type StrayPartsListener = {
  log(line: string): void;
  /** Told at every look: the listener says it once for each thing that stands in the way. */
  inTheWay(what: string, line: string): void;
};

/** Whether the folder is clear now for parts from the number on. */
export async function moveStraysAside(
  folder: string,
  firstPartNumber: number,
  fileSystem: RecorderFileSystem,
  clockMilliseconds: () => number,
  listener: StrayPartsListener,
): Promise<boolean> {
  let names: Set<string>;
  try {
    names = new Set(await fileSystem.namesIn(folder));
  } catch (error) {
    // Making the part's file will fail and say so.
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
    const aside = nameAside(name, names, clockMilliseconds());
    try {
      await fileSystem.rename(join(folder, name), join(folder, aside));
      names.add(aside);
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

function nameAside(name: string, taken: ReadonlySet<string>, clock: number): string {
  const first = `${name}.stray-${clock}`;
  let aside = first;
  for (let next = 2; taken.has(aside); next += 1) aside = `${first}-${next}`;
  return aside;
}
