import type { Pictures } from './picture.ts';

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
};
