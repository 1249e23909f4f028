import type { Page } from 'playwright-core';
import type { PracticeCouncil } from '../../practice/council/council.ts';
import { COUNCIL, FORUM } from '../../practice/council/example.ts';
import { councilIn } from '../../practice/council/store.ts';
import { openAMeeting } from '../screens/openAMeeting.ts';
import type { Pictures } from './picture.ts';

const AN_OFFICER = { signedInAs: 1, desktop: {} } as const;

const openTheForum = (page: Page, tab: string) =>
  openAMeeting(page, 'Past', 'Town centre forum', tab);

function holdTheSummaryBack({ store }: PracticeCouncil): void {
  const summary = councilIn(store, COUNCIL).transcripts.get(FORUM)?.summary;
  if (summary) summary.held = true;
}

export const pictures: Pictures = {
  'transcript-take-out': {
    ...AN_OFFICER,
    inView: ['Take it out', 'Keep it'],
    async goThere(page) {
      await openTheForum(page, 'Transcript');
      await page.getByRole('textbox', { name: /said at 0:00:24$/ }).click();
      await page.getByRole('button', { name: 'Take out the line at 0:00:24' }).click();
    },
  },
  'transcript-of-another-broadcast': {
    ...AN_OFFICER,
    council({ vorbels }) {
      const answer = { body: { success: 1, transcribable: 1 } };
      vorbels.script('GET /info/transcribable/:council/:meeting', { answer });
    },
    async goThere(page) {
      await openTheForum(page, 'Transcript');
      await page.getByRole('button', { name: 'Transcribe this meeting' }).waitFor();
    },
  },
  'transcript-on-its-own': {
    ...AN_OFFICER,
    council(council) {
      holdTheSummaryBack(council);
      councilIn(council.store, COUNCIL).meetings.delete(FORUM);
    },
    async goThere(page) {
      await page.getByRole('button', { name: 'Meetings', exact: true }).click();
      await page.getByRole('tab', { name: 'With a transcript' }).click();
      await page.getByRole('button', { name: /^Meeting 48213, / }).click();
      await page.getByLabel('The transcript').waitFor();
    },
  },
  'summary-held-back': {
    ...AN_OFFICER,
    council: holdTheSummaryBack,
    inView: ['Publish it', 'Not yet'],
    async goThere(page) {
      await openTheForum(page, 'Summary');
      await page.getByRole('button', { name: 'Publish this summary' }).click();
    },
  },
  'summary-changed-too': {
    ...AN_OFFICER,
    inView: ['Save the summary'],
    async goThere(page, { store }) {
      await openTheForum(page, 'Summary');
      const save = page.getByRole('button', { name: 'Save the summary' });
      await page.getByLabel("The meeting's summary").fill('The forum heard what people said.');
      const summary = councilIn(store, COUNCIL).transcripts.get(FORUM)?.summary;
      if (!summary) return;
      const { text } = summary;
      summary.text = 'The forum heard what the survey said about Market Square.';
      await save.click();
      await page.getByText(/^Someone else has changed this too/).waitFor();
      summary.text = text;
    },
  },
};
