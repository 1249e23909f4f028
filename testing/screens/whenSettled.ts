import type { Page } from 'playwright-core';

/**
 * Waits until a screen that has just opened is still. A press that had to wait itself would scroll
 * it.
 */
export async function whenSettled(page: Page): Promise<void> {
  await page.locator('.screen:visible').waitFor();
  // What came is marked once it has been drawn, and what moved when the press guard next looks.
  await page.evaluate(TWO_FRAMES_AND_A_LOOK);
  await page.locator('[data-not-yet]').first().waitFor({ state: 'detached' });
}

const TWO_FRAMES_AND_A_LOOK = `new Promise((drawn) =>
  requestAnimationFrame(() => requestAnimationFrame(() => setTimeout(drawn, 150))))`;
