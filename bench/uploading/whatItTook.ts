export type WhatItTook = {
  milliseconds: number;
  processorMilliseconds: number;
  /** The most at any time, beyond what the program itself took. */
  memoryMiB: number;
};

/** To the process that started this one, which then ends. */
export async function tellWhatItTook(work: () => Promise<void>): Promise<void> {
  const began = performance.now();
  const before = process.cpuUsage();
  const memoryBefore = process.memoryUsage.rss();
  await work();
  const { user, system } = process.cpuUsage(before);
  process.send?.({
    milliseconds: performance.now() - began,
    processorMilliseconds: (user + system) / 1000,
    memoryMiB: process.resourceUsage().maxRSS / 1024 - memoryBefore / 1024 ** 2,
  } satisfies WhatItTook);
  process.disconnect();
}
