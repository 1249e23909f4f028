import { statSync } from 'node:fs';
import type { ArchivedFile } from '../council/store.ts';

/** In bytes. */
export function sizeOf(file: ArchivedFile): number {
  return 'path' in file ? statSync(file.path).size : Buffer.byteLength(file.body);
}
