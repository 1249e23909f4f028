/*
 * Describes how to reach each picture of the kit page, by opening one of its tabs or pressing
 * something on it.
 */
import type { Page } from 'playwright-core';
import type { Pictures } from './picture.ts';

const page = 'kit';
/**
 * Gives a function, not a press, so that an entry can use it directly as its goThere.
 */
const open = (tab: string) => (kit: Page) => kit.getByRole('tab', { name: tab }).click();

export const pictures: Pictures = {
  'kit-buttons': { page },
  'kit-fields': { page, goThere: open('Fields') },
  'kit-select': {
    page,
    async goThere(kit) {
      await open('Fields')(kit);
      await kit.getByRole('button', { name: /Microphone/ }).click();
    },
  },
  'kit-telling': { page, goThere: open('Telling') },
  'kit-dialog': {
    page,
    goThere: (kit) => kit.getByRole('button', { name: 'Open a dialog' }).click(),
  },
};
