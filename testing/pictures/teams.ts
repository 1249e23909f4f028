/** The tab in Microsoft Teams, from being added to a meeting to the end of a broadcast. */
import type { Page } from 'playwright-core';
import {
  COUNCIL,
  MEETING_DUE_NOW,
  MEMBER,
  MICROSOFT_ACCOUNT,
} from '../../practice/council/example.ts';
import type { PracticeCouncil } from '../../practice/council/council.ts';
import { councilIn } from '../../practice/council/store.ts';
import { onAir } from './onAir.ts';
import type { Picture, Pictures } from './picture.ts';

/** The account of someone who belongs to one council only. */
const teams = { account: MEMBER.email };

/**
 * Builds on onAir, which has to run first because it sets the start time read below. The rate
 * decides the whole answer: 60,000 gives a live stream with push and picture, while 0 gives an
 * interrupted one with neither.
 */
function onAirFromTeams(council: PracticeCouncil, bytesInRate = 60_000): void {
  onAir(council);
  // Object.assign returns the council's own row, so one step marks the sound as coming from Teams
  // and reads back the start that onAir has just set.
  const { startedAtMs } = Object.assign(councilIn(council.store, COUNCIL), {
    soundFromTeams: true,
  });
  const body = {
    success: 1,
    state: bytesInRate > 0 ? 'live' : 'interrupted',
    since: new Date(startedAtMs ?? 0).toISOString(),
    ingest: { bytesInRate },
    push: { connected: bytesInRate > 0 },
    picture: { arriving: bytesInRate > 0 },
  };
  council.vorbels.script('GET /info/stream/:council', { answer: { body } });
}

/**
 * Goes on only when the page says that it hears the sound, so the steps passed in meet a settled
 * broadcast. An entry with its own goThere has to do any such waiting itself.
 */
function live(goThere: (page: Page) => Promise<void> = async () => {}): Picture {
  return {
    teams,
    council: onAirFromTeams,
    async goThere(page) {
      await page.getByRole('heading', { name: 'Full Council' }).waitFor();
      await page.getByText('Hearing it').waitFor();
      await goThere(page);
    },
  };
}

function ready(goThere: (page: Page) => Promise<void> = async () => {}): Picture {
  return {
    teams,
    // Only the event is set. The action is not touched, so the meeting stands prepared without
    // being on air.
    council: ({ store }) => void (councilIn(store, COUNCIL).eventId = MEETING_DUE_NOW),
    // Both the stream key and the switch have to be there before the steps passed in begin.
    async goThere(page) {
      await page.getByText('Stream key', { exact: true }).waitFor();
      await page.getByRole('switch', { name: 'Transcription' }).waitFor();
      await goThere(page);
    },
  };
}

export const pictures: Pictures = {
  'teams-outside': {
    at: '/?view=teams',
    goThere: (page) => page.getByText('Open Ondraval from its tab').waitFor(),
  },
  'teams-add': {
    teams: { frameContext: 'settings' },
    goThere: (page) => page.getByText('Press Save').waitFor(),
  },
  'teams-no-sign-in': { teams: {}, goThere: (page) => page.getByRole('alert').waitFor() },
  'teams-choose-council': {
    teams: { account: MICROSOFT_ACCOUNT },
    goThere: (page) => page.getByRole('heading', { name: 'Choose a council' }).waitFor(),
  },
  'teams-link': {
    teams: { account: 'someone.else@council.example' },
    // The account is one that has to be linked first. The code typed is a wrong one, and the form
    // is sent with it.
    async goThere(page) {
      await page.getByLabel('Code from your email').fill('not the code');
      await page.getByRole('button', { name: 'Link and sign in' }).click();
    },
  },
  'teams-terms': {
    teams,
    council: ({ store }) => void (store.terms = '2026-12-01'),
    goThere: (page) => page.getByRole('heading', { name: 'Terms of use' }).waitFor(),
  },
  'teams-meetings': {
    teams,
    goThere: (page) => page.getByRole('heading', { name: 'Full Council' }).waitFor(),
  },
  'teams-question': {
    teams,
    async goThere(page, { store }) {
      // Once the list is up, another event, one number higher than this meeting's, is made the
      // prepared one. Pressing to broadcast then brings the question of which to keep.
      const council = councilIn(store, COUNCIL);
      await page.getByRole('heading', { name: 'Full Council' }).waitFor();
      council.eventId = MEETING_DUE_NOW + 1;
      await page.getByRole('button', { name: 'Broadcast this meeting: Full Council' }).click();
      await page.getByText('already has a meeting ready').waitFor();
      // Put back, so that no meeting stands prepared if the page is opened again on the same
      // council.
      council.eventId = null;
    },
  },
  'teams-ready': { ...ready(), inView: ['Go live', 'Cancel'], isForLowWindows: true },
  'teams-ready-details': ready(async (page) => {
    await page.getByRole('button', { name: 'Show the stream url' }).click();
    await page.getByRole('button', { name: 'Show the stream key' }).click();
  }),
  'teams-no-longer-prepared': {
    ...ready(),
    async goThere(page, { store }) {
      await page.getByText('Stream key', { exact: true }).waitFor();
      const council = councilIn(store, COUNCIL);
      // Taken away behind the page's back after it has shown the key, so that the page has to find
      // out for itself that the meeting is no longer prepared.
      council.eventId = null;
      await page.getByRole('button', { name: 'Prepare again' }).waitFor();
      // Prepared again at the end, because a further run starts by waiting for the stream key.
      council.eventId = MEETING_DUE_NOW;
    },
  },
  'teams-on-air': { ...live(), inView: ['Full Council'] },
  'teams-on-air-stop': live((page) =>
    page.getByRole('button', { name: 'Stop the broadcast' }).click(),
  ),
  'teams-on-air-details': live((page) =>
    page.getByRole('button', { name: "Start Teams' streaming again" }).click(),
  ),
  'teams-paused': {
    ...live(),
    async goThere(page, { store }) {
      // Changed in the store and not by pressing Pause; the wait lasts until the page has noticed
      // and offers Resume.
      councilIn(store, COUNCIL).action = 'paused';
      await page.getByRole('button', { name: 'Resume' }).waitFor();
    },
  },
  'teams-not-silenced': {
    ...live(),
    inView: ['Pause', 'Resume', 'Stop the broadcast'],
    async goThere(page, { store, vorbels }) {
      // The pause itself succeeds, and only teamsRelay tells that Teams was not reached.
      const body = { success: 1, message: 'Broadcast Paused', teamsRelay: 'notReached' };
      vorbels.script('POST /ctrl/pause', { answer: { body } });
      const council = councilIn(store, COUNCIL);
      // Undoes the pause that an earlier run leaves behind, so that the page is hearing the
      // broadcast again before the steps go on.
      council.action = 'streaming';
      await page.getByText('Hearing it').waitFor();
      // The scripted reply is a plain body that changes nothing in the store, so the pause is
      // entered by hand before the button is pressed.
      council.action = 'paused';
      await page.getByRole('button', { name: 'Pause' }).click();
      await page.getByText('could not silence').waitFor();
    },
  },
  'teams-not-back': {
    ...live(),
    inView: ['Pause', 'Stop the broadcast'],
    async goThere(page, { store, vorbels }) {
      const council = councilIn(store, COUNCIL);
      // Paused first, as Resume is what has to be pressed. Once the warning is up the action
      // returns to streaming, to agree with a reply that says the broadcast has resumed.
      council.action = 'paused';
      const body = { success: 1, message: 'Broadcast Resumed', teamsRelay: 'notReached' };
      vorbels.script('POST /ctrl/start', { answer: { body } });
      await page.getByRole('button', { name: 'Resume' }).click();
      await page.getByText('listeners hear silence').waitFor();
      council.action = 'streaming';
    },
  },
  'teams-not-reaching': {
    ...live(),
    // A rate of 0 has to be passed on through a function of its own; onAirFromTeams given directly
    // would use its default of 60,000.
    council: (council) => onAirFromTeams(council, 0),
    goThere: (page) => page.getByText('No sound is reaching').waitFor(),
  },
  'teams-stopped': {
    ...live(),
    teams: { ...teams, staysInThisTab: true },
    async goThere(page, council) {
      // The steps below end the broadcast, so it is laid on afresh first and they can be gone
      // through again with the same council.
      onAirFromTeams(council);
      await page.getByRole('button', { name: 'Stop the broadcast' }).click();
      await page.getByRole('button', { name: 'Stop now' }).click();
      await page.getByRole('button', { name: 'Approve and publish' }).click();
      await page.getByText('Teams did not open').waitFor();
    },
  },
  'teams-dark': { ...live(), teams: { ...teams, theme: 'dark' } },
  'teams-dark-ready': { ...ready(), teams: { ...teams, theme: 'dark' } },
  'teams-contrast': { ...live(), teams: { ...teams, theme: 'contrast' } },
  'teams-contrast-ready': { ...ready(), teams: { ...teams, theme: 'contrast' } },
  'teams-app': {
    teams: { ...teams, subPageId: `meeting-${MEETING_DUE_NOW}-publishing` },
    at: '/?view=teams&tab=app',
    goThere: (page) => page.getByRole('heading', { name: 'Full Council' }).waitFor(),
  },
};
