import { statSync } from 'node:fs';
import type { ArchivedFile } from '../council/store.ts';

/** The file's size in bytes. */
export function sizeOf(file: ArchivedFile): number {
  return 'path' in file ? statSync(file.path).size : Buffer.byteLength(file.body);
}
