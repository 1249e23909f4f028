/** A Stop of a meeting that a real browser broadcasts, pressed when nobody is signed in any more. */
import type { Page } from 'playwright-core';
import { expect, onTestFinished, test } from 'vitest';
import { COUNCIL, MEETING_DUE_NOW } from '../../practice/council/example.ts';
import { councilIn, type Store } from '../../practice/council/store.ts';
import { press, stop } from '../../testing/application/officer.ts';
import { goOnAir } from '../../testing/pictures/browser.ts';
import { startScreens } from '../../testing/screens/screens.ts';
import { until } from '../../testing/until.ts';

/** Long, for a computer that has more to do. */
const COMES_WITHIN = 30_000;

async function signOutInAnotherTab(page: Page): Promise<void> {
  const other = await page.context().newPage();
  await other.goto(page.url());
  await press(other, 'Broadcast');
  await other.getByText('This tab is not sending it.').waitFor();
  await press(other, 'Home');
  await press(other, 'Sign out');
  await other.getByRole('heading', { name: 'Sign in' }).waitFor();
}

test.each([
  [
    'a sign-out in another tab',
    async (page: Page) => {
      await signOutInAnotherTab(page);
      await stop(page);
    },
    'Ondraval could not be told the meeting is over.',
  ],
  [
    'the session has ended',
    async (page: Page, { signedIn }: Store) => {
      signedIn.clear();
      await page.evaluate(`document.dispatchEvent(new Event('visibilitychange'))`);
      await press(page, "Stop this device's broadcast");
      await press(page, 'Stop now');
    },
    'Ondraval was not told of the stop',
  ],
])(
  'a Stop after %s is told once somebody signs in, even on a page loaded anew',
  async (_, stopIt, says) => {
    const screens = await startScreens();
    onTestFinished(screens.close);
    const { store } = screens.council;
    const ferncombe = councilIn(store, COUNCIL);
    const page = await screens.open({ signedInAs: 1 });
    await goOnAir(page, screens.council);
    await stopIt(page, store);
    await page.getByText(says).waitFor();
    expect(ferncombe.action).toBe('streaming');
    store.signedIn.set('a new session', { id: 1, council: COUNCIL });
    await page.evaluate(`localStorage.setItem('session-token', 'a new session')`);
    await page.reload();
    await until('the stop at vorbels', () => ferncombe.action === 'offline', COMES_WITHIN);
    await until('the recording', () => ferncombe.recordings.has(MEETING_DUE_NOW), COMES_WITHIN);
  },
);
