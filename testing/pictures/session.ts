/*
 * Sets up the screens around a session: signing in, joining with a code, Home in its several
 * states, the notices about updates and terms, and a service that does not answer. An entry's
 * council function changes the store or scripts an answer, and goThere then works through the page
 * as a person would. Entries without signedInAs start from the sign-in form, the others with an
 * account already in. The state of being on air comes from onAir.ts, so the desktop's status and
 * the council's control row agree.
 */
import type { Page } from 'playwright-core';
import { COUNCIL } from '../../practice/council/example.ts';
import { councilIn } from '../../practice/council/store.ts';
import { listedRecording } from '../listedRecording.ts';
import { meetOnline } from './beforeGoingLive.ts';
import { LIVE, onAir } from './onAir.ts';
import { type Pictures, press } from './picture.ts';

/**
 * Began 9,600,000 ms ago and lasts 6000 seconds, so it ended 3,600,000 ms ago, which is when the
 * last sound is set. These three numbers have to move together.
 */
const BEING_SENT = listedRecording({
  id: 'ferncombe-48213-20261224T183000Z',
  council: COUNCIL,
  meetingId: 48_213,
  meetingTitle: 'Cabinet',
  lastSoundAt: Date.now() - 3_600_000,
  lastRecordedAt: Date.now() - 3_600_000,
  sending: 'going',
  sentBytes: 212_000_000,
  totalBytes: 640_000_000,
  beganAt: Date.now() - 9_600_000,
  lengthSeconds: 6000,
  dueBecause: ['framesDropped'],
  silenceFilledSeconds: 0,
});
/**
 * In milliseconds, to be added to Date.now().
 */
const ONE_DAY = 86_400_000;
/**
 * A fixed date, not one counted from today, so the notices that name the deadline read the same on
 * whatever day the pictures are taken.
 */
const IN_MARCH = '2027-03-20T12:00:00Z';

export const pictures: Pictures = {
  'sign-in': {
    async goThere(page) {
      await page.getByLabel('Council').fill('ferncombe');
      await page.getByLabel('Email').fill('priya.nair@ferncombe.gov.uk');
    },
  },
  'sign-in-refused': {
    // Waits for the alert, since the refusal comes only once the council has answered.
    async goThere(page) {
      await page.getByLabel('Council').fill('ferncombe');
      await page.getByLabel('Email').fill('priya.nair@ferncombe.gov.uk');
      await page.getByLabel('Password').fill('not the password');
      await page.getByRole('button', { name: 'Sign in', exact: true }).click();
      await page.getByRole('alert').waitFor();
    },
  },
  'forgotten-password': {
    goThere: (page) => page.getByRole('button', { name: 'Forgotten your password?' }).click(),
  },
  invitation: {
    // The second password differs from the first on purpose of the picture: the form is sent with
    // two that do not match.
    async goThere(page) {
      await page.getByRole('button', { name: 'I have a code' }).click();
      await page
        .getByRole('textbox', { name: 'Code from your email' })
        .fill('qX7w2Lr9-TfA0vHd_48nKe5Jm');
      await page.getByLabel('Choose a password').fill('harbourlight');
      await page.getByLabel('Type the password again').fill('harbour');
      await page.getByRole('button', { name: 'Join and sign in' }).click();
    },
  },
  home: { signedInAs: 1, desktop: {} },
  'home-in-a-browser': { signedInAs: 3 },
  // A broadcast under way takes the place of Home, which can be opened all the same.
  'home-live': {
    signedInAs: 1,
    desktop: { status: LIVE },
    council: onAir,
    // Home is pressed only once the broadcast's heading is there. Pressed sooner, it could come
    // before the broadcast has taken the page over.
    async goThere(page) {
      await page.getByRole('heading', { name: 'Full Council' }).waitFor();
      await press(page, 'Home');
    },
  },
  'home-question': {
    inView: ['Broadcast it anyway', 'Leave it'],
    signedInAs: 1,
    desktop: {},
    council({ store }) {
      const { meetings } = councilIn(store, COUNCIL);
      // Removes the meetings that are past or begin within a day: one due now goes, one in three
      // days stays. A date that cannot be parsed gives NaN, which is not less than anything, so
      // that meeting stays too. A Map allows the entry being visited to be deleted during its
      // loop.
      for (const [id, { date }] of meetings) {
        if (Date.parse(date) < Date.now() + ONE_DAY) meetings.delete(id);
      }
    },
    goThere: (page) => page.getByRole('button', { name: 'Broadcast this meeting' }).click(),
  },
  'home-not-known': {
    signedInAs: 1,
    desktop: { recordings: [BEING_SENT] },
    // Both the list of meetings and the list of broadcasts fail, while the desktop still has a
    // recording on its way.
    council({ vorbels }) {
      vorbels.script('GET /info/event/all/:council', { answer: { status: 503 } });
      vorbels.script('GET /info/broadcasts/:council', { answer: { status: 503 } });
    },
  },
  'home-facts': {
    council: meetOnline,
    signedInAs: 1,
    desktop: {},
    async goThere(page) {
      const fold = page.getByRole('button', { name: 'Ferncombe Borough Council · Admin' });
      // Pressed only where the button is shown; a click on a hidden one would wait until it timed
      // out.
      if (await fold.isVisible()) await fold.click();
    },
  },
  council: {
    signedInAs: 1,
    desktop: {},
    goThere: (page) => page.getByRole('button', { name: 'Council', exact: true }).click(),
  },
  about: {
    signedInAs: 1,
    desktop: {},
    goThere: (page) => page.getByRole('button', { name: 'About', exact: true }).click(),
  },
  'about-report': {
    signedInAs: 1,
    desktop: {},
    async goThere(page) {
      await page.getByRole('button', { name: 'About', exact: true }).click();
      await page.getByRole('button', { name: 'Report someone' }).click();
      await page.getByRole('button', { name: 'Delete my account' }).click();
    },
  },
  'about-licences': {
    signedInAs: 1,
    desktop: {},
    async goThere(page) {
      await page.getByRole('button', { name: 'About', exact: true }).click();
      await page.getByText('Open-source software').scrollIntoViewIfNeeded();
      // Matches a button with a spaced middle dot in its name. Several may match, and first()
      // keeps the click from being refused for that.
      await page.getByRole('button', { name: / · / }).first().click();
    },
  },
  'leave-unsaved': {
    signedInAs: 1,
    desktop: {},
    // The title is typed but not saved, so pressing Home means leaving with a change outstanding.
    async goThere(page) {
      await page.getByRole('button', { name: 'Meetings', exact: true }).click();
      await page.getByRole('button', { name: 'New meeting' }).click();
      await page.getByLabel('Title').fill('Planning committee');
      await page.getByRole('button', { name: 'Home', exact: true }).click();
    },
  },
  'choose-council': { at: '/', goThere: signInWithMicrosoft },
  'needs-updating': {
    signedInAs: 1,
    desktop: {},
    // void throws away the value of the assignment, so the function returns nothing.
    council: ({ store }) => void (store.update = { state: 'required', deadline: IN_MARCH }),
  },
  'needs-updating-in-a-browser': {
    signedInAs: 1,
    council: ({ store }) => void (store.update = { state: 'required', deadline: IN_MARCH }),
  },
  'update-due': {
    signedInAs: 1,
    desktop: {},
    council: ({ store }) => void (store.update = { state: 'warn', deadline: IN_MARCH }),
  },
  terms: {
    signedInAs: 1,
    council: ({ store }) => void (store.terms = '2026-12-01'),
  },
  'not-available': {
    signedInAs: 1,
    desktop: {},
    // The account is signed in, but asking for its session gets a 503.
    council: ({ vorbels }) => vorbels.script('GET /auth/session', { answer: { status: 503 } }),
  },
  'record-only': {
    desktop: {},
    // Only the sending of the sign-in form fails here. The form is filled in as usual, and the
    // offer to record appears after the 503.
    council: ({ vorbels }) => vorbels.script('POST /auth/session', { answer: { status: 503 } }),
    async goThere(page) {
      await page.getByLabel('Council').fill('ferncombe');
      await page.getByLabel('Email').fill('priya.nair@ferncombe.gov.uk');
      await page.getByLabel('Password').fill('practice-makes-perfect');
      await page.getByRole('button', { name: 'Sign in', exact: true }).click();
      await page.getByRole('button', { name: 'Record a meeting now' }).waitFor();
    },
  },
};

/**
 * Used in the list above its own declaration, which works because function declarations are
 * hoisted; a const arrow here would fail as the module loads.
 */
async function signInWithMicrosoft(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'Sign in with Microsoft' }).click();
  await page.getByRole('link', { name: 'priya.nair' }).click();
  await page.getByRole('heading', { name: 'Choose a council' }).waitFor();
}
