import type { Page } from 'playwright-core';
import type { PracticeCouncil } from '../../practice/council/council.ts';
import { COUNCIL, FORUM, MEETING_DUE_NOW } from '../../practice/council/example.ts';
import { type Meeting, councilIn } from '../../practice/council/store.ts';
import type { Picture, Pictures } from './picture.ts';

const AN_OFFICER = { signedInAs: 1, desktop: {} } as const;

function desk(
  goOn: (page: Page, council: PracticeCouncil) => Promise<void> = async () => {},
  council?: (council: PracticeCouncil) => void,
): Picture {
  return {
    ...AN_OFFICER,
    ...(council && { council }),
    async goThere(page, practiceCouncil) {
      await press(page, 'Meetings');
      // A press that waits for it would scroll the page meanwhile.
      await page.locator('.page.settling').waitFor({ state: 'detached' });
      await goOn(page, practiceCouncil);
    },
  };
}

/** A meeting's page, on one of its tabs. */
function meeting(
  title: string,
  tab: string | null,
  goOn: (page: Page) => Promise<void> = async () => {},
  council?: (council: PracticeCouncil) => void,
): Picture {
  return desk(async (page) => {
    await page.getByLabel('Search meetings by name').fill(title);
    await page.getByRole('tab', { name: /^Not published/ }).click();
    await page
      .getByRole('button', { name: new RegExp(`^${title}, `) })
      .first()
      .click();
    if (tab !== null) await page.getByRole('tab', { name: tab }).click();
    await goOn(page);
  }, council);
}

const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click();

/** On a phone they stand behind a fold. */
async function openTheFacts(page: Page): Promise<void> {
  const isOpen = await page.getByRole('button', { name: 'Edit details' }).isVisible();
  if (!isOpen) await page.locator('.about .fold__line').first().click();
}

/** Made by hand, without a recording. */
function withAPlainMeeting({ store }: PracticeCouncil): void {
  const { meetings } = councilIn(store, COUNCIL);
  const forum = meetings.get(FORUM) as Meeting;
  meetings.set(MEETING_DUE_NOW + 50, {
    ...forum,
    title: 'Flood wardens',
    transcription: false,
    agenda: forum.agenda.map((item) => ({ ...item, offset: null })),
  });
}

export const pictures: Pictures = {
  meetings: desk((page) => page.getByRole('tab', { name: /^Past/ }).click()),
  'meetings-upcoming': desk(),
  'meetings-searched': desk((page) => page.getByLabel('Search meetings by name').fill('forum of')),
  'meetings-not-read': desk(
    async (page) => {
      await page.getByRole('button', { name: 'Try again' }).waitFor();
    },
    ({ vorbels }) =>
      vorbels.script('GET /info/event/all/:council', { answer: { status: 503, body: {} } }),
  ),
  meeting: meeting('Town centre forum', null),
  'meeting-from-the-committee-system': meeting('Full Council', null),
  'meeting-start': meeting('Town centre forum', null, async (page) => {
    await page.getByRole('button', { name: 'Change the start of item 3' }).click();
    await page.getByLabel('Start of item 3').fill('half past');
    await press(page, 'Save start');
  }),
  'meeting-further-details': meeting('Town centre forum', null, async (page) => {
    await openTheFacts(page);
    await press(page, 'Further details');
  }),
  'meeting-delete': meeting(
    'Flood wardens',
    null,
    async (page) => {
      await openTheFacts(page);
      await press(page, 'Delete this meeting');
    },
    withAPlainMeeting,
  ),
  'meeting-on-air': meeting('Town centre forum', null, undefined, ({ store }) => {
    Object.assign(councilIn(store, COUNCIL), { action: 'streaming', eventId: FORUM });
  }),
  publishing: meeting('Town centre forum', 'Publishing'),
  'meetings-with-a-transcript': desk((page) =>
    page.getByRole('tab', { name: 'With a transcript' }).click(),
  ),
  'meeting-transcript': meeting('Town centre forum', 'Transcript', (page) =>
    page.getByLabel('The transcript').waitFor(),
  ),
  'meeting-summary': meeting('Town centre forum', 'Summary'),
  'meeting-form-new': desk(async (page) => {
    await press(page, 'New meeting');
    await press(page, 'Make the meeting');
  }),
  'meeting-form-uncertain': desk(async (page, { vorbels }) => {
    vorbels.script('POST /event/create', { answer: { status: 503, body: {} } });
    await press(page, 'New meeting');
    await page.getByLabel('Title').fill('Harbour forum');
    await press(page, 'Make the meeting');
    await page.getByRole('alert').waitFor();
  }),
  'meeting-list-not-read-again': meeting('Town centre forum', null, async (page) => {
    await openTheFacts(page);
    await press(page, 'Edit details');
    await page.route('**/info/event/all/*', (route) =>
      route.fulfill({ status: 503, headers: { 'access-control-allow-origin': '*' } }),
    );
    await press(page, 'Save');
    await page.getByRole('tab', { name: 'Agenda (6)' }).waitFor();
    await openTheFacts(page);
    await page.getByRole('button', { name: 'Read the list again' }).waitFor();
  }),
  'meeting-unsaved': meeting('Town centre forum', 'Summary', async (page) => {
    await page.getByLabel("The meeting's summary").fill('The forum heard what people said.');
    await press(page, 'Back');
  }),
  'meeting-form': meeting('Town centre forum', null, async (page) => {
    await openTheFacts(page);
    await press(page, 'Edit details');
    await press(page, 'Move item 5 up');
    await press(page, 'Add an item');
    await press(page, 'Save');
  }),
};
