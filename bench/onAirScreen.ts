/**
 * The screen on air through an hour of status messages and levels, on a clock that runs ahead: what an
 * hour costs the processor, and whether memory grows.
 */
import type { CDPSession, Page } from 'playwright-core';
import { pictures } from '../testing/pictures/onAir.ts';
import { startScreens } from '../testing/screens/screens.ts';

const MINUTES_TO_WARM_UP = 5;
const MINUTES_MEASURED = 60;
const LEVELS_A_SECOND = 10;
const MEGABYTES_ALLOWED = 3;

export async function run(): Promise<void> {
  const screens = await startScreens();
  try {
    const picture = pictures['on-air'];
    picture?.council?.(screens.council);
    const page = await screens.open({ ...picture });
    await page.getByRole('heading', { name: 'Full Council' }).waitFor();
    await page.clock.install();
    const session = await page.context().newCDPSession(page);
    await session.send('Performance.enable');
    await letPass(page, 0, MINUTES_TO_WARM_UP);
    const before = await measure(session);
    await letPass(page, MINUTES_TO_WARM_UP, MINUTES_MEASURED);
    const after = await measure(session);

    const share = (after.busySeconds - before.busySeconds) / (MINUTES_MEASURED * 60);
    const grown = after.megabytes - before.megabytes;
    console.table({
      'an hour on air, of one core': `${(share * 100).toFixed(2)} %`,
      "the page's memory after it": `${after.megabytes.toFixed(1)} MB`,
      'grown in that hour': `${grown.toFixed(1)} MB`,
    });
    if (grown > MEGABYTES_ALLOWED)
      throw new Error('the screen on air keeps what it should let go of');
  } finally {
    await screens.close();
  }
}

/** Lets minutes pass on the page's clock. Each second is drawn. */
async function letPass(page: Page, from: number, minutes: number): Promise<void> {
  for (let second = from * 60; second < (from + minutes) * 60; second += 1) {
    await page.evaluate(`
      standIn.status({ liveForSeconds: ${second}, recordedSeconds: ${second} });
      for (let level = 0; level < ${LEVELS_A_SECOND}; level += 1) {
        standIn.level({ peak: -30 + Math.random() * 20, average: -35 });
      }`);
    await page.clock.runFor(1000);
  }
}

async function measure(session: CDPSession): Promise<{ busySeconds: number; megabytes: number }> {
  await session.send('HeapProfiler.collectGarbage');
  const { metrics } = await session.send('Performance.getMetrics');
  const valueOf = (wanted: string) => metrics.find(({ name }) => name === wanted)?.value ?? 0;
  return { busySeconds: valueOf('TaskDuration'), megabytes: valueOf('JSHeapUsedSize') / 1e6 };
}
