/*
 * Describes how to reach each picture of the meetings list, of one meeting's page with its tabs,
 * and of the form that makes or edits a meeting. desk starts from the list and meeting from an
 * opened meeting; both sign in an officer and then run the entry's own steps. Trouble is made in
 * three ways: vorbels is scripted to answer badly, the practice store is changed behind the page,
 * or the browser's own requests are caught on the way. Many entries stop at a question or a
 * message and leave it unanswered, so that it can be seen.
 */
import type { Page } from 'playwright-core';
import type { PracticeCouncil } from '../../practice/council/council.ts';
import { COUNCIL, FORUM, MEETING_DUE_NOW } from '../../practice/council/example.ts';
import { type Meeting, councilIn } from '../../practice/council/store.ts';
import { openAMeeting } from '../screens/openAMeeting.ts';
import { whenSettled } from '../screens/whenSettled.ts';
import type { Picture, Pictures } from './picture.ts';

const TROUBLE = 'Ondraval is having trouble just now. Try again in a moment.';
const AN_OFFICER = { signedInAs: 1, desktop: {} } as const;

function desk(
  goOn: (page: Page, council: PracticeCouncil) => Promise<void> = async () => {},
  before: Pick<Picture, 'council' | 'inView'> = {},
): Picture {
  return {
    ...AN_OFFICER,
    ...before,
    // The list has to be settled before the entry's steps, which press and fill at once.
    async goThere(page, practiceCouncil) {
      await press(page, 'Meetings');
      await whenSettled(page);
      await goOn(page, practiceCouncil);
    },
  };
}

/** A meeting's page: the forum's, unless another is named. */
function meeting(
  goOn: (page: Page, council: PracticeCouncil) => Promise<void> = async () => {},
  { title = 'Town centre forum', list = 'Past', tab = 'Agenda', ...before }: MeetingShown = {},
): Picture {
  return {
    ...AN_OFFICER,
    ...before,
    async goThere(page, practiceCouncil) {
      await openAMeeting(page, list, title, tab);
      await goOn(page, practiceCouncil);
    },
  };
}

/**
 * The title, list and tab say what to open and are taken out before the rest is spread into the
 * picture. An entry that names only a tab gets it for the forum, among the past meetings.
 */
type MeetingShown = Pick<Picture, 'council' | 'inView'> & {
  title?: string;
  list?: 'Upcoming' | 'Past';
  tab?: string;
};

/**
 * The name has to match in full: without exact, 'Split' would also match 'Split into two
 * meetings…', and 'Save' would match 'Save start'.
 */
const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click();

/** On a phone the facts are behind a fold. */
async function openTheFacts(page: Page): Promise<void> {
  // A page without a set size counts as 0 by 0, and so as a phone. A window of 1024 by 500 has the
  // fold too, because of its height; one of 800 by 512 has not.
  const { width = 0, height = 0 } = page.viewportSize() ?? {};
  if (width < 800 || height < 512) await page.locator('.about .fold__line').first().click();
}

/** Adds a meeting that was made by hand, without a recording. */
function withAPlainMeeting({ store }: PracticeCouncil): void {
  const { meetings } = councilIn(store, COUNCIL);
  const forum = meetings.get(FORUM) as Meeting;
  // The fixed key means that a second call replaces the meeting instead of adding another. The
  // other fields are the forum's, so it is found in the same list. The agenda items are copied
  // before their offsets are cleared, which leaves the forum's own as they were.
  meetings.set(MEETING_DUE_NOW + 50, {
    ...forum,
    title: 'Flood wardens',
    transcription: false,
    agenda: forum.agenda.map((item) => ({ ...item, offset: null })),
  });
}

export const pictures: Pictures = {
  meetings: desk((page) => page.getByRole('tab', { name: /^Past/ }).click()),
  'meetings-searched': desk((page) => page.getByLabel('Search meetings by name').fill('forum of')),
  'meetings-not-read': desk(
    async (page) => {
      await page.getByRole('button', { name: 'Try again' }).waitFor();
    },
    {
      council: ({ vorbels }) =>
        vorbels.script('GET /info/event/all/:council', { answer: { status: 503, body: {} } }),
      inView: [TROUBLE, 'Try again'],
    },
  ),
  meeting: meeting(),
  'meeting-from-the-committee-system': meeting(undefined, {
    title: 'Full Council',
    list: 'Upcoming',
  }),
  'meeting-start': meeting(
    async (page) => {
      await page.getByRole('button', { name: 'Change the start of item 3' }).click();
      // Words in place of a time, so that saving brings the message about hours, minutes and
      // seconds.
      await page.getByLabel('Start of item 3').fill('half past');
      // A press that had to scroll by itself could leave the field behind the tabs.
      await page.evaluate("document.activeElement.form.scrollIntoView({ block: 'center' })");
      await whenSettled(page);
      await press(page, 'Save start');
    },
    { inView: ['Give the start as hours, minutes and seconds, such as 0:12:30.', 'Save start'] },
  ),
  'meeting-further-details': meeting(async (page) => {
    await openTheFacts(page);
    await press(page, 'Further details');
  }),
  'meeting-delete': meeting(
    async (page) => {
      await openTheFacts(page);
      await press(page, 'Delete this meeting');
    },
    {
      title: 'Flood wardens',
      council: withAPlainMeeting,
      inView: ['Delete the meeting', 'Keep it'],
    },
  ),
  'meeting-on-air': meeting(undefined, {
    council({ store }) {
      // The meeting on air has to be the forum, as that is the page this entry opens by default.
      Object.assign(councilIn(store, COUNCIL), { action: 'streaming', eventId: FORUM });
    },
  }),
  editing: meeting(
    async (page) => {
      await page.getByRole('checkbox').first().check();
      await page.getByLabel('From', { exact: true }).fill('0:10:00');
      await page.getByLabel('To', { exact: true }).fill('0:15:00');
      // Enter in the last field sends the stretch from 0:10:00 to 0:15:00 without a press on a
      // button.
      await page.keyboard.press('Enter');
    },
    { tab: 'Edit the recording' },
  ),
  'editing-a-split': meeting(
    async (page) => {
      await press(page, 'Split into two meetings…');
      await page.getByLabel('Split at', { exact: true }).fill('0:45:00');
      // This only asks for the split. The question is left open, so the recording stays whole.
      await press(page, 'Split');
    },
    { tab: 'Edit the recording', inView: ['Split it', 'Keep it whole'] },
  ),
  publishing: meeting(undefined, { tab: 'Publishing' }),
  'meetings-with-a-transcript': desk((page) =>
    page.getByRole('tab', { name: 'With a transcript' }).click(),
  ),
  'meeting-transcript': meeting((page) => page.getByLabel('The transcript').waitFor(), {
    title: 'Cabinet',
    tab: 'Transcript',
  }),
  'meeting-form-new': desk(
    async (page) => {
      await press(page, 'New meeting');
      // Pressed with the title still empty, which is what the message in view is about.
      await press(page, 'Make the meeting');
    },
    { inView: ['Give the meeting a title.'] },
  ),
  'meeting-form-uncertain': desk(
    async (page, { vorbels }) => {
      // Scripted before the press. A 503 doesn't tell the page whether the meeting was made before
      // the trouble came, hence the long warning.
      vorbels.script('POST /event/create', { answer: { status: 503, body: {} } });
      await press(page, 'New meeting');
      await page.getByLabel('Title').fill('Harbour forum');
      await press(page, 'Make the meeting');
      await page.getByRole('alert').waitFor();
    },
    {
      inView: [
        'Ondraval did not say whether the meeting was made. Go back to the list of meetings and look for it before making it again, so that it is not made twice.',
        'Back to the list',
      ],
    },
  ),
  'meeting-list-not-read-again': meeting(
    async (page) => {
      await openTheFacts(page);
      await press(page, 'Edit details');
      // The form reads the meeting once before it saves, and only the reading after that fails.
      let isSaving = true;
      // Caught only from here on, so the readings that opened the page and the form don't use up
      // the one that is let through. The first request after this goes on to vorbels; the second
      // and later ones get the 503.
      await page.route('**/info/event/all/*', async (route) => {
        if (isSaving) await route.continue();
        else await route.fulfill({ status: 503, headers: { 'access-control-allow-origin': '*' } });
        isSaving = false;
      });
      await press(page, 'Save');
      await page.getByRole('button', { name: 'Read the list again' }).waitFor();
    },
    { inView: ['Read the list again'] },
  ),
  'meeting-unsaved': meeting(
    async (page) => {
      await page.getByLabel("The meeting's summary").fill('The forum heard what people said.');
      // Leaving with the summary changed and not saved brings the question, and the text stays in
      // the field behind it.
      await press(page, 'Back');
    },
    { tab: 'Summary', inView: ['Go back without saving', 'Stay here'] },
  ),
  'meeting-form': meeting(
    async (page) => {
      await openTheFacts(page);
      await press(page, 'Edit details');
      await press(page, 'Move item 5 up');
      // Two items are added without a name, and the message in view names one of them, item 7.
      await press(page, 'Add an item');
      await press(page, 'Add an item');
      await press(page, 'Save');
    },
    { inView: ['Give item 7 a name, or remove it.', 'Save'] },
  ),
  'meeting-form-changed-too': meeting(
    async (page, { store }) => {
      await openTheFacts(page);
      await press(page, 'Edit details');
      await page.getByLabel('Venue').fill('The Guildhall');
      // The form already holds the old venue when the store's is changed, so the save finds a
      // venue that neither the form began with nor the officer typed.
      const forum = councilIn(store, COUNCIL).meetings.get(FORUM) as Meeting;
      const { venue } = forum;
      forum.venue = 'The Corn Exchange, Market Square';
      await press(page, 'Save');
      await page.getByRole('alert').waitFor();
      // Put back only after the alert has come: any sooner, and the save might find nothing
      // changed. Later runs on the same council then meet the first venue again.
      forum.venue = venue;
    },
    {
      inView: [
        'Someone else has changed this too, so nothing is saved yet. The venue is now “The Corn Exchange, Market Square”. What is not saved is still here: save again to use it instead.',
        'Save',
      ],
    },
  ),
};
