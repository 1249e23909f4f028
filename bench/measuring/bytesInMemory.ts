import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';

/** What is left once everything that can be let go of has been. */
export function bytesInMemory(): number {
  setFlagsFromString('--expose-gc');
  const collect = runInNewContext('gc') as () => void;
  collect();
  const { heapUsed, arrayBuffers } = process.memoryUsage();
  return heapUsed + arrayBuffers;
}
