import type { Page } from 'playwright-core';

/**
 * Waits until a screen that has just opened is still. A press that had to wait itself would scroll
 * it.
 */
export async function whenSettled(page: Page): Promise<void> {
  await page.locator('.screen:not(.settling)').waitFor();
  await page.locator('.settling').first().waitFor({ state: 'detached' });
}
