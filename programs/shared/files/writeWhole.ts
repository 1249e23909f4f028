/** Writes a file so that a kill or a power cut leaves the old one or the new one, never a part. */
import { open } from 'node:fs/promises';
import { replaceWhenFree } from './whenFree.ts';

export const BEING_WRITTEN = '.writing';

/** Callers see to it that two writes of one file never overlap. */
export async function writeWhole(
  path: string,
  text: string | Uint8Array,
  beingWritten = path + BEING_WRITTEN,
): Promise<void> {
  const file = await open(beingWritten, 'w');
  try {
    await file.writeFile(text, 'utf8');
    // If the file were renamed before it is on the disk, a power cut could leave an empty one under
    // the name.
    await file.sync();
  } finally {
    await file.close();
  }
  await replaceWhenFree(beingWritten, path);
}
