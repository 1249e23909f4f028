/** What only a browser can tell of the screen before a meeting goes live: time, focus and motion. */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest';
import { COUNCIL, MEETING_DUE_NOW, MEMBER } from '../../practice/council/example.ts';
import { councilIn } from '../../practice/council/store.ts';
import { PREPARED } from '../../testing/pictures/beforeGoingLive.ts';
import { type Screens, type ScreensOptions, startScreens } from '../../testing/screens/screens.ts';
import { callsOfTheStandIn, tellTheStandIn } from '../../testing/screens/standInDesktop.ts';
import { whenSettled } from '../../testing/screens/whenSettled.ts';
import { until } from '../../testing/until.ts';

let screens: Screens;
beforeAll(async () => void (screens = await startScreens()));
afterAll(() => screens.close());

async function openPrepared(): Promise<Page> {
  const council = councilIn(screens.council.store, COUNCIL);
  Object.assign(council, { action: 'offline', eventId: MEETING_DUE_NOW });
  const page = await screens.open({ signedInAs: 1, desktop: { status: PREPARED } });
  await page.getByRole('button', { name: 'Broadcast', exact: true }).click();
  await page.getByRole('heading', { name: 'Before going live: Full Council' }).waitFor();
  return page;
}

async function wentLive(page: Page): Promise<boolean> {
  return (await callsOfTheStandIn(page)).some(([call]) => call === 'goLive');
}

function focused(page: Page): Promise<string> {
  return page.evaluate('document.activeElement.innerText || document.activeElement.tagName');
}

/** Makes the page's timers run 50 times faster from now on, and the capture answer faster too. */
async function hurry(page: Page): Promise<void> {
  await page.evaluate(`{
    const { setTimeout } = window;
    window.setTimeout = (then, after) => setTimeout(then, after / 50);
    setInterval(() => standIn.status({}), 10);
  }`);
}
const LONG_ENOUGH_TO_GO_LIVE_MILLISECONDS = 300;

test('the countdown is stopped with the keyboard, and goes live when nobody stops it', async () => {
  const page = await openPrepared();
  const goLive = page.getByRole('button', { name: 'Go live', exact: true });
  await goLive.press('Enter');
  const dialog = page.getByRole('dialog', { name: 'Go live with Full Council?', exact: true });
  await dialog.waitFor();
  expect(await focused(page)).toBe('Cancel');
  expect(await dialog.innerText()).toMatch(/Starting in\s+[45]/);
  await page.keyboard.press('Escape');
  await dialog.waitFor({ state: 'detached' });
  await until('the focus to return', async () => (await focused(page)) === 'Go live');
  expect(await wentLive(page)).toBe(false);

  await hurry(page);
  await goLive.press('Enter');
  await until('going live', () => wentLive(page));
  expect(await dialog.count()).toBe(0);
});

test('with a screen reader the countdown waits, and says all that it asks about', async () => {
  const page = await openPrepared();
  await page.evaluate('ondravalDesktop.screenReaderOn = async () => true');
  await hurry(page);
  await page.getByRole('button', { name: 'Go live', exact: true }).press('Enter');
  const dialog = page.getByRole('dialog', {
    name: /^Go live with Full Council\? Public broadcast On: .* Transcription On$/,
  });
  await dialog.waitFor();
  await page.waitForTimeout(LONG_ENOUGH_TO_GO_LIVE_MILLISECONDS);
  expect(await dialog.innerText()).not.toContain('Starting in');
  expect(await wentLive(page)).toBe(false);
  await page.getByRole('button', { name: 'Go live now' }).press('Enter');
  await until('going live', () => wentLive(page));
});

test('a microphone is changed with the keyboard, which never loses its place', async () => {
  const page = await openPrepared();
  await page.getByRole('button', { name: 'Change microphone' }).press('Enter');
  await page.keyboard.press('ArrowDown');
  await page.getByRole('button', { name: 'Use this microphone' }).press('Enter');
  await until('the choice', async () =>
    (await callsOfTheStandIn(page)).some(([call, input]) => call === 'chooseInput' && input === 2),
  );
  await tellTheStandIn(page, 'status', { inputChosen: 2, inputInUse: 2 });
  await page.getByText('Sound is coming from: Webcam microphone').waitFor();
  expect(await focused(page)).toContain('Change microphone');
});

test('a choice that is reached with the keyboard comes into view', async () => {
  const page = await openPrepared();
  await page.setViewportSize({ width: 1280, height: 600 });
  await page.getByRole('switch', { name: 'Live on YouTube' }).focus();
  await page.keyboard.press('Tab');
  expect(await focused(page)).toBe('INPUT');
  await until('the choice in view', () =>
    page.evaluate(`{
      const choice = document.activeElement.closest('label').getBoundingClientRect();
      const below = document.elementFromPoint(choice.left + 5, choice.bottom - 5);
      Boolean(below?.closest('label')?.contains(document.activeElement));
    }`),
  );
});

test('the meter falls slowly, and stands still for those who ask for less motion', async () => {
  const page = await openPrepared();
  const barAfter = async (level: number) => {
    await tellTheStandIn(page, 'level', { peak: level, average: level });
    return page.evaluate(
      `new Promise((seen) => requestAnimationFrame(() => requestAnimationFrame(() =>
        seen(parseFloat(document.querySelector('.scale').style.getPropertyValue('--bar'))))))`,
    );
  };
  expect(await barAfter(-6)).toBe(90);
  expect(await barAfter(-60)).toBeGreaterThan(50);
  await page.emulateMedia({ reducedMotion: 'reduce' });
  expect(await barAfter(-6)).toBe(90);
  expect(await barAfter(-60)).toBe(0);
});

test.each<[string, ScreensOptions]>([
  ['on a computer', { signedInAs: 1, desktop: {} }],
  ['in Teams', { teams: { account: MEMBER.email } }],
])("whoever reads today's meetings again %s has the focus on them", async (_where, options) => {
  const { store, vorbels } = screens.council;
  Object.assign(councilIn(store, COUNCIL), { action: 'offline', eventId: null });
  const meetings = 'GET /info/event/window/:council';
  vorbels.script(meetings, { answer: { status: 503 } });
  onTestFinished(() => vorbels.script(meetings, null));
  const page = await screens.open(options);
  if (!options.teams) await page.getByRole('button', { name: 'Broadcast', exact: true }).click();
  const tryAgain = page.getByRole('button', { name: 'Try again' });
  await tryAgain.waitFor();
  vorbels.script(meetings, null);
  await tryAgain.press('Enter');
  await page
    .getByRole('button', { name: /^Broadcast this meeting: / })
    .first()
    .waitFor();
  const isOnThem = "document.activeElement.matches('body *:has(.today)')";
  expect(await page.evaluate(isOnThem)).toBe(true);
});

test('a list of meetings that changes by itself takes no press meant for another meeting', async () => {
  const { meetings } = councilIn(screens.council.store, COUNCIL);
  const dueNow = meetings.get(MEETING_DUE_NOW);
  if (!dueNow) throw new Error('no meeting is due');
  const page = await screens.open({ signedInAs: 1, desktop: {} });
  await page.getByRole('button', { name: 'Broadcast', exact: true }).click();
  await page.getByRole('heading', { name: dueNow.title }).waitFor();
  await whenSettled(page);
  const isGuarded = page.evaluate(`new Promise((tell) => {
    const list = document.querySelector('.rows');
    const changed = () => setTimeout(() => tell(list.querySelector('[data-not-yet]') !== null), 200);
    new MutationObserver(changed).observe(list, { childList: true });
    document.dispatchEvent(new Event('visibilitychange'));
  })`);
  meetings.delete(MEETING_DUE_NOW);
  expect(await isGuarded).toBe(true);
  meetings.set(MEETING_DUE_NOW, dueNow);
});

test('the focus stays with the meetings of other days when they are read at the second try', async () => {
  const { vorbels } = screens.council;
  const page = await screens.open({ signedInAs: 1 });
  await page.getByRole('button', { name: 'Broadcast', exact: true }).click();
  const otherDays = page.getByRole('button', { name: 'Meetings on other days' });
  await otherDays.waitFor();
  vorbels.script('GET /info/event/window/:council', { answer: { status: 503 } });
  onTestFinished(() => vorbels.script('GET /info/event/window/:council', null));
  await otherDays.click();
  const tryAgain = page.getByRole('button', { name: 'Try again' });
  await tryAgain.waitFor();
  vorbels.script('GET /info/event/window/:council', null);
  await tryAgain.press('Enter');
  await page.getByRole('heading', { name: 'Coming up' }).waitFor();
  expect(await focused(page)).toMatch(/^Coming up/);
});
