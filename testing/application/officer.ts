/** What an officer does in the window of a whole Ondraval, from the sign-in to the stop. */
import type { Page } from 'playwright-core';
import { ADMIN } from '../../practice/council/example.ts';

const COUNTDOWN_MILLISECONDS = 5000;

export async function signIn(page: Page): Promise<void> {
  await page.getByLabel('Council').fill(ADMIN.council);
  await page.getByLabel('Email').fill(ADMIN.email);
  await page.getByLabel('Password').fill(ADMIN.password);
  await press(page, 'Sign in');
}

/** Gets the meeting that is due ready. */
export async function getTheMeetingReady(page: Page): Promise<void> {
  await press(page, 'Broadcast');
  await press(page, 'Broadcast this meeting: Full Council');
  await lampSays(page, 'Ready to go live. The room is not being broadcast yet.');
}

export async function goLive(page: Page): Promise<void> {
  await press(page, 'Go live');
  await ratherThanWait(page, 'Go live now');
}

export async function stop(page: Page): Promise<void> {
  await press(page, 'Stop the broadcast');
  await ratherThanWait(page, 'Stop now');
}

/**
 * Presses a button rather than wait for its countdown, which may be over first on a busy computer.
 */
export async function ratherThanWait(page: Page, name: string): Promise<void> {
  const button = page.getByRole('button', { name, exact: true });
  await button.click({ timeout: COUNTDOWN_MILLISECONDS }).catch(() => {});
}

export function press(page: Page, name: string): Promise<void> {
  return page.getByRole('button', { name, exact: true }).click();
}

export async function lampSays(page: Page, text: string): Promise<void> {
  await page.locator('.lamp').getByText(text, { exact: true }).waitFor();
}
