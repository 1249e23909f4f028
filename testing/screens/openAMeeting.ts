import type { Page } from 'playwright-core';

/** From any page of the application: the first of that title in a list, on one of its tabs. */
export async function openAMeeting(
  page: Page,
  list: 'Upcoming' | 'Past',
  title: string,
  tab = 'Agenda',
): Promise<void> {
  await page.getByRole('button', { name: 'Meetings', exact: true }).click();
  // A press that waits for the page to settle would scroll it meanwhile.
  await page.locator('.page.settling').waitFor({ state: 'detached' });
  const tabNamed = (name: string) => page.getByRole('tab', { name: new RegExp(`^${name}`) });
  await tabNamed(list).click();
  await page
    .getByRole('button', { name: new RegExp(`^${title}, `) })
    .first()
    .click();
  await tabNamed(tab).click();
}
