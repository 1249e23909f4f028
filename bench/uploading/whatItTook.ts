import { readFileSync } from 'node:fs';

export type WhatItTook = {
  milliseconds: number;
  processorMilliseconds: number;
  /** The most memory used at any time, beyond what the program itself took. */
  memoryMiB: number;
};

/** Does the work and tells what it took to the process that started this one, which then ends. */
export async function tellWhatItTook(work: () => Promise<void>): Promise<void> {
  const began = performance.now();
  const before = process.cpuUsage();
  const memoryBefore = process.memoryUsage.rss();
  await work();
  const { user, system } = process.cpuUsage(before);
  process.send?.({
    milliseconds: performance.now() - began,
    processorMilliseconds: (user + system) / 1000,
    memoryMiB: mostMemoryMiB() - memoryBefore / 1024 ** 2,
  } satisfies WhatItTook);
  process.disconnect();
}

/** Read from Linux, as Node.js's `maxRSS` also counts the program that started this one. */
function mostMemoryMiB(): number {
  const kib = /^VmHWM:\s*(\d+)/m.exec(readFileSync('/proc/self/status', 'utf8'))?.[1];
  return Number(kib) / 1024;
}
