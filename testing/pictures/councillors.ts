import type { Page } from 'playwright-core';
import { picturesOf, press, type Pictures } from './picture.ts';

const councillors = picturesOf('Councillors');

const toTheKeyTerms = (page: Page) => page.getByRole('tab', { name: 'Key terms' }).click();

export const pictures: Pictures = {
  councillors: councillors(),
  'councillors-changed': councillors(async (page) => {
    await press(page, 'Add someone');
    await page.getByLabel('Role 3').fill('Legal adviser');
  }),
  'councillors-removed': councillors((page) => press(page, 'Remove Owen Marsh')),
  'councillors-refreshing': councillors(
    (page) => press(page, 'Refresh from ModernGov'),
    ({ vorbels }) =>
      vorbels.script('POST /account/roster/:council/refresh', { delivery: 'silent' }),
  ),
  'councillors-not-read': councillors(
    async (page) => {
      await page.getByRole('button', { name: 'Try again' }).waitFor();
    },
    ({ vorbels }) =>
      vorbels.script('GET /info/roster/:council', { answer: { status: 503, body: {} } }),
  ),
  'key-terms': councillors(async (page) => {
    await toTheKeyTerms(page);
    await page.getByLabel('A new key term').fill('Wharf Road');
    await page.keyboard.press('Enter');
    await page.getByLabel('A new key term').fill('osei');
    await page.keyboard.press('Enter');
  }),
};
