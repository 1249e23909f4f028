/** What a meeting that a real browser broadcasts can lose: its microphone, its sign-in, the relay, its page. */
import type { Page } from 'playwright-core';
import { expect, onTestFinished, test } from 'vitest';
import { COUNCIL } from '../../practice/council/example.ts';
import { councilIn } from '../../practice/council/store.ts';
import { stop } from '../../testing/application/officer.ts';
import { goOnAir, stopAfterALoss } from '../../testing/pictures/browser.ts';
import { press } from '../../testing/pictures/picture.ts';
import { lengthInWords } from '../../screens/words/times.ts';
import { startScreens } from '../../testing/screens/screens.ts';
import { until } from '../../testing/until.ts';

/** Long, for a computer that has more to do. */
const COMES_WITHIN = 30_000;
const BACK_WITHIN = 30_000;
/** Long enough for several tries to reach the relay. */
const REFUSED_FOR = 3000;

/**
 * Ends the browser's audio service each time that it is started, until the function given here is
 * called.
 */
async function endTheAudioService(page: Page): Promise<() => Promise<void>> {
  const session = await page.context().browser()?.newBrowserCDPSession();
  const ended = new Set<number>();
  let isOver = false;
  async function endIt(): Promise<void> {
    while (!isOver) {
      const { processInfo = [] } = (await session?.send('SystemInfo.getProcessInfo')) ?? {};
      for (const { type, id } of processInfo) {
        if (type !== 'audio.mojom.AudioService' || ended.has(id)) continue;
        ended.add(id);
        process.kill(id, 'SIGKILL');
      }
    }
  }
  const ending = endIt();
  return async () => {
    isOver = true;
    await ending;
  };
}

test(
  'a meeting goes on in a page loaded again without a microphone, and where somebody else signs in',
  { timeout: 120_000 },
  async () => {
    const screens = await startScreens();
    onTestFinished(screens.close);
    const page = await screens.open({ signedInAs: 1 });
    page.on('dialog', (question) => void question.accept());
    await goOnAir(page, screens.council);
    const bringTheAudioServiceBack = await endTheAudioService(page);
    await page.reload();
    await page.getByText('No sound is coming from the microphone.').waitFor();
    await page.getByText('On air', { exact: true }).waitFor();
    await bringTheAudioServiceBack();
    await page.getByText('No sound is coming from the microphone.').waitFor({ state: 'detached' });
    const chunks = () => screens.council.relay.broadcasts[0]?.recorders.get(2)?.chunks ?? 0;
    await until('its sound', () => chunks() > 1, COMES_WITHIN);

    screens.council.store.signedIn.set("a colleague's", { id: 2, council: COUNCIL });
    await page.evaluate(`localStorage.setItem('session-token', "a colleague's")`);
    await page.evaluate(`document.dispatchEvent(new Event('visibilitychange'))`);
    await page.getByText('This browser is now signed in as Owen Marsh').waitFor();
    await page.getByText('On air', { exact: true }).waitFor();
    await page.waitForTimeout(1000);
    expect(await page.getByText('On air', { exact: true }).isVisible()).toBe(true);
  },
);

test(
  'a stop waits for the sound of a loss, through a sign-out too, and outlives a reload that takes the sound',
  { timeout: 120_000 },
  async () => {
    const screens = await startScreens();
    onTestFinished(screens.close);
    const { relay, store } = screens.council;
    const ferncombe = councilIn(store, COUNCIL);
    const page = await screens.open({ signedInAs: 1 });
    page.on('dialog', (question) => void question.accept());
    const chunks = () => relay.broadcasts[0]?.recorders.get(1)?.chunks ?? 0;

    await stopAfterALoss(page, screens.council);
    const chunksBefore = chunks();
    const said = await page.getByText('Stopped. Still to be sent').textContent();
    store.signedIn.clear();
    relay.plugIn();
    await page.waitForTimeout(REFUSED_FOR);
    expect([chunks(), ferncombe.action]).toEqual([chunksBefore, 'streaming']);
    store.signedIn.set('a new session', { id: 1, council: COUNCIL });
    await page.evaluate(`localStorage.setItem('session-token', 'a new session')`);
    await page.evaluate(`document.dispatchEvent(new Event('visibilitychange'))`);
    await page
      .getByText('Ondraval has the sound this browser sent, up to the stop.')
      .waitFor({ timeout: BACK_WITHIN });
    expect(ferncombe.action).toBe('offline');
    expect(said).toContain(`: ${lengthInWords(chunks() - chunksBefore)} of sound`);

    await press(page, 'Back to the meetings');
    await stopAfterALoss(page, screens.council);
    await page.reload();
    await page.getByText('Stopping the broadcast…').waitFor();
    relay.plugIn();
    await page
      .getByText(/^\d+ s of this browser's sound did not reach Ondraval./)
      .waitFor({ timeout: BACK_WITHIN });
    expect(relay.broadcasts.at(-1)).toMatchObject({ isOver: true });
    expect(ferncombe.action).toBe('offline');
  },
);

test('the browser asks before a page is left whose stop vorbels has yet to hear of', async () => {
  const screens = await startScreens();
  onTestFinished(screens.close);
  const { relay, store, vorbels } = screens.council;
  const page = await screens.open({ signedInAs: 1 });
  await goOnAir(page, screens.council);
  vorbels.script('POST /ctrl/stop', { answer: { status: 503 } });
  await press(page, 'Stop the broadcast');
  await press(page, 'Stop now');
  await until('the stop at the relay', () => relay.broadcasts[0]?.isOver === true, COMES_WITHIN);
  // No other tab sends it either.
  await page.getByText('This device is not sending it.').waitFor();
  const asked = page.waitForEvent('dialog');
  const leaving = page.reload({ timeout: 1000 }).catch(() => {});
  await (await asked).dismiss();
  await leaving;
  vorbels.script('POST /ctrl/stop', null);
  const ferncombe = councilIn(store, COUNCIL);
  await until('the stop at vorbels', () => ferncombe.action === 'offline', COMES_WITHIN);
});

test('who signs out just after a Stop leaves no meeting on air, or is told of it', async () => {
  const screens = await startScreens();
  onTestFinished(screens.close);
  const { store, vorbels } = screens.council;
  const ferncombe = councilIn(store, COUNCIL);
  const page = await screens.open({ signedInAs: 1 });
  const signOutAfterAStop = async (onceAsked = () => {}) => {
    await stop(page);
    await press(page, 'Home');
    await press(page, 'Sign out');
    onceAsked();
    await page.getByRole('heading', { name: 'Sign in' }).waitFor();
  };
  await goOnAir(page, screens.council);
  const slowly = { delivery: { head: { afterMilliseconds: 4000 } } };
  vorbels.script('GET /info/ctrl/:council', slowly);
  await signOutAfterAStop();
  expect(ferncombe.action).toBe('offline');

  vorbels.script('GET /info/ctrl/:council', null);
  await page.evaluate(`localStorage.setItem('session-token', 'a new session')`);
  store.signedIn.set('a new session', { id: 1, council: COUNCIL });
  await page.reload();
  await goOnAir(page, screens.council);
  vorbels.script('POST /ctrl/stop', { answer: { status: 503 } });
  // Told before the sign-out is asked for, the officer would be back on the Broadcast page to read it.
  const asked = Promise.withResolvers<void>();
  await page.route('**/ctrl/stop', async (request) => {
    await asked.promise;
    await request.continue();
  });
  await signOutAfterAStop(asked.resolve);
  await page.getByText('Ondraval could not be told the meeting is over.').waitFor();
});
