import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';

/** The memory still in use after all that can be freed has been. */
export function bytesInMemory(): number {
  setFlagsFromString('--expose-gc');
  const collect = runInNewContext('gc') as () => void;
  collect();
  const { heapUsed, arrayBuffers } = process.memoryUsage();
  return heapUsed + arrayBuffers;
}
