/*
 * Describes how to reach each picture of the councillors page: the list as it opens, unsaved and
 * clashing changes, a refresh under way, a failed reading and the key terms. The shared builder
 * opens the page, and each entry adds its steps, then what to change at the council, then the
 * words that must be in view. Where a place is undefined, the entry needs nothing of the council.
 */
import type { Page } from 'playwright-core';
import { COUNCIL } from '../../practice/council/example.ts';
import { councilIn } from '../../practice/council/store.ts';
import { picturesOf, press, type Pictures } from './picture.ts';

const councillors = picturesOf('Councillors');

const toTheKeyTerms = (page: Page) => page.getByRole('tab', { name: 'Key terms' }).click();

export const pictures: Pictures = {
  councillors: councillors(),
  'councillors-changed': councillors(
    async (page) => {
      await press(page, 'Add someone');
      // The new row gets a role but no name, which is what the message in view asks about.
      await page.getByLabel('Role 3').fill('Legal adviser');
    },
    undefined,
    ['Give each row a name, or remove it, before saving.', 'Save councillors'],
  ),
  'councillors-changed-too': councillors(
    async (page, { store }) => {
      // The clash needs this order: the page's own change first, then the store's behind its back,
      // then the save that finds the two at odds.
      const owen = councilIn(store, COUNCIL).roster.find(({ name }) => name === 'Owen Marsh');
      if (!owen) return;
      const { role } = owen;
      await page.getByLabel('Role 1').fill('Legal adviser');
      owen.role = 'Monitoring Officer and Solicitor to the Council';
      await press(page, 'Save councillors');
      await page.getByText(/^Someone else has changed this too/).waitFor();
      // Put back once the clash is shown, so that a later run on the same council starts from the
      // first role.
      owen.role = role;
    },
    undefined,
    ['Save councillors'],
  ),
  'councillors-removed': councillors((page) => press(page, 'Remove Owen Marsh'), undefined, [
    'Owen Marsh is removed. Save to keep the change.',
    'Save councillors',
  ]),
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
    ['Ondraval is having trouble just now. Try again in a moment.', 'Try again'],
  ),
  'key-terms': councillors(
    async (page) => {
      await toTheKeyTerms(page);
      await page.getByLabel('A new key term').fill('Wharf Road');
      await page.keyboard.press('Enter');
      // Wharf Road goes in as a new term; osei, in small letters, is met by the message that it is
      // there already.
      await page.getByLabel('A new key term').fill('osei');
      await page.keyboard.press('Enter');
    },
    undefined,
    ['osei is in the list already.'],
  ),
};
