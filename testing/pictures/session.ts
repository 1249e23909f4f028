import type { Page } from 'playwright-core';
import type { Pictures } from './picture.ts';

const IN_MARCH = '2027-03-20T12:00:00Z';

export const pictures: Pictures = {
  'sign-in': {
    async goThere(page) {
      await page.getByLabel('Council').fill('ferncombe');
      await page.getByLabel('Email').fill('priya.nair@ferncombe.gov.uk');
    },
  },
  'sign-in-refused': {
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
  'home-live': { signedInAs: 1, desktop: { status: { phase: 'live', onAir: 'onAir' } } },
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
      await page.getByRole('button', { name: / · / }).first().click();
    },
  },
  'choose-council': { at: '/', goThere: signInWithMicrosoft },
  'needs-updating': {
    signedInAs: 1,
    desktop: {},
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
    council: ({ vorbels }) => vorbels.script('GET /auth/session', { answer: { status: 503 } }),
  },
  'record-only': {
    desktop: {},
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

async function signInWithMicrosoft(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'Sign in with Microsoft' }).click();
  await page.getByRole('link', { name: 'priya.nair' }).click();
  await page.getByRole('heading', { name: 'Choose a council' }).waitFor();
}
