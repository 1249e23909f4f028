import type { Page } from 'playwright-core';

/** To be waited for before a press on a screen just opened: one that has to wait itself scrolls it meanwhile. */
export async function whenSettled(page: Page): Promise<void> {
  await page.locator('.screen:not(.settling)').waitFor();
  await page.locator('.settling').first().waitFor({ state: 'detached' });
}
