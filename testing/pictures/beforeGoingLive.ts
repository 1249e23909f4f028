import type { Page } from 'playwright-core';
import type { PracticeCouncil } from '../../practice/council/council.ts';
import { councilIn } from '../../practice/council/store.ts';
import type { Picture, Pictures } from './picture.ts';

const AN_OFFICER = { signedInAs: 1, desktop: {} } as const;

async function openTheBroadcast(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'Broadcast', exact: true }).click();
}

function choosing(goOn: (page: Page) => Promise<void>, before: Partial<Picture> = {}): Picture {
  return {
    ...AN_OFFICER,
    ...before,
    async goThere(page) {
      await openTheBroadcast(page);
      await goOn(page);
    },
  };
}

export const pictures: Pictures = {
  'choose-meeting': choosing(async (page) => {
    await page.getByRole('button', { name: /Full Council: \d+ agenda items/ }).click();
  }),
  'choose-meeting-other-days': choosing(async (page) => {
    await page.getByRole('button', { name: 'Meetings on other days' }).click();
    await page
      .getByRole('button', { name: /^Broadcast this meeting: .*, .*day/ })
      .first()
      .click();
  }),
  'choose-meeting-refreshed': choosing(async (page) => {
    await page.getByRole('button', { name: /^Refresh from/ }).click();
    await page.getByRole('button', { name: 'Look again' }).scrollIntoViewIfNeeded();
  }),
  'choose-meeting-none': choosing(
    async (page) => {
      await page.getByText('This council has no meetings today.').waitFor();
    },
    {
      council: ({ store }: PracticeCouncil) => {
        councilIn(store, 'ferncombe').meetings.clear();
      },
    },
  ),
};
