import { statfs } from 'node:fs/promises';

/** The bytes that this program may still write on the folder's disk. */
export async function freeBytesFor(folder: string): Promise<number> {
  const { bavail, bsize } = await statfs(folder);
  return bavail * bsize;
}
