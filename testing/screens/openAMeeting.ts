import type { Page } from 'playwright-core';
import { whenSettled } from './whenSettled.ts';

/**
 * Opens the first meeting of that title in a list, on one of its tabs, from any page of the
 * application.
 */
export async function openAMeeting(
  page: Page,
  list: 'Upcoming' | 'Past',
  title: string,
  tab = 'Agenda',
): Promise<void> {
  await page.getByRole('button', { name: 'Meetings', exact: true }).click();
  await whenSettled(page);
  const tabNamed = (name: string) => page.getByRole('tab', { name: new RegExp(`^${name}`) });
  await tabNamed(list).click();
  await page
    .getByRole('button', { name: new RegExp(`^${title}, `) })
    .first()
    .click();
  await whenSettled(page);
  await tabNamed(tab).click();
}
