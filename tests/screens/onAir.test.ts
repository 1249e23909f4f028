/** What only a browser can tell of the screen on air: where the focus goes, and when a hold ends. */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { CaptureStatus } from '../../protocol/captureProtocol.ts';
import { LIVE, onAir, RECORDINGS } from '../../testing/pictures/onAir.ts';
import { type Screens, startScreens } from '../../testing/screens/screens.ts';
import { callsOfTheStandIn, tellTheStandIn } from '../../testing/screens/standInDesktop.ts';
import { until } from '../../testing/until.ts';

let screens: Screens;
beforeAll(async () => void (screens = await startScreens()));
afterAll(() => screens.close());

async function openOnAir(status: Partial<CaptureStatus> = {}): Promise<Page> {
  onAir(screens.council);
  const page = await screens.open({ signedInAs: 1, desktop: { status: { ...LIVE, ...status } } });
  await page.getByText('On air', { exact: true }).waitFor();
  return page;
}

function press(page: Page, name: string): Promise<void> {
  return page.getByRole('button', { name, exact: true }).click();
}

function isFocused(page: Page, text: string): Promise<void> {
  return until(`the focus on "${text}"`, async () => {
    const focused = await page.evaluate<string>('document.activeElement.innerText');
    return focused.startsWith(text);
  });
}

async function called(page: Page, ...names: string[]): Promise<unknown[][]> {
  return (await callsOfTheStandIn(page)).filter(([name]) => names.includes(String(name)));
}

test('a stop that is thought better of gives the focus back, wherever it was asked', async () => {
  const page = await openOnAir();
  await press(page, 'Stop the broadcast');
  await press(page, 'Carry on broadcasting');
  await isFocused(page, 'Stop the broadcast');

  await tellTheStandIn(page, 'askToStop');
  await isFocused(page, 'Stop the broadcast? Listeners will hear nothing more of this meeting.');
  await press(page, 'Carry on broadcasting');
  await isFocused(page, 'Stop the broadcast');
  expect(await called(page, 'stop', 'stopNotWanted')).toEqual([['stopNotWanted']]);
});

test('the lamp that stays in sight on a phone never covers what has the focus', async () => {
  const page = await openOnAir({ warnings: ['inputUnplugged'] });
  await page.setViewportSize({ width: 360, height: 480 });
  await page.getByRole('switch', { name: 'Public broadcast' }).focus();
  await page.evaluate('scrollTo(0, document.body.scrollHeight)');
  for (const name of ['Pause', 'Adjournment sound', 'Mute (hold)']) {
    await page.keyboard.press('Shift+Tab');
    await isFocused(page, name === 'Adjournment sound' ? '' : name);
    await until(`${name} in view`, () =>
      page.evaluate(`{
        const shown = document.activeElement.closest('button, label');
        const { left, top } = shown.getBoundingClientRect();
        shown.contains(document.elementFromPoint(left + 8, top + 8));
      }`),
    );
  }
});

test('a screen that follows a scrolled one is shown from its beginning', async () => {
  const page = await openOnAir();
  await page.setViewportSize({ width: 390, height: 600 });
  await page.evaluate('scrollTo(0, document.body.scrollHeight)');
  await tellTheStandIn(page, 'status', { paused: true, onAir: 'paused' });
  const says = page.getByText('Paused. Nothing from the room is being sent.');
  await until('the words in sight', async () => ((await says.boundingBox())?.y ?? -1) >= 0);
});

test('a pause that was cut short never says that the room is recorded', async () => {
  const page = await openOnAir();
  await tellTheStandIn(page, 'status', { phase: 'resuming', onAir: null, paused: true });
  await page.getByText('Paused. Nothing from the room is being sent.').waitFor();
  expect(await page.getByText('recording the room').count()).toBe(0);
});

test('what the device recorded since it came back is left out when the officer says so', async () => {
  const page = await openOnAir({ unconfirmedSince: Date.now() });
  await press(page, 'Stop the broadcast');
  await press(page, 'It had ended: stop, and leave that recording out');
  await until('the stop', async () => (await called(page, 'stop')).length > 0);
  expect(await called(page, 'stop')).toEqual([['stop', true, 'broadcastPage']]);
});

test('a stop that is being asked about stays so, with the focus, as the broadcast comes and goes', async () => {
  const page = await openOnAir();
  const back = { phase: 'resuming', onAir: null, unconfirmedSince: Date.now() } as const;
  await tellTheStandIn(page, 'status', back);
  await page.getByText('Recording the room. Not yet sending it.').waitFor();
  await press(page, 'Stop the broadcast');
  await isFocused(page, "This device's broadcast stopped");
  await tellTheStandIn(page, 'status', { phase: 'live', onAir: 'onAir' });
  await page.getByText('On air', { exact: true }).waitFor();
  await isFocused(page, "This device's broadcast stopped");
  await tellTheStandIn(page, 'status', { link: 'retrying', lostAt: Date.now() - 6000 });
  await page.getByText('Reconnecting', { exact: true }).waitFor();
  await isFocused(page, "This device's broadcast stopped");
  await press(page, 'Do not stop');
  await isFocused(page, 'Stop the broadcast');
});

test.each([
  ['the window is left', 'window.dispatchEvent(new Event("blur"))'],
  ['the button goes away', 'standIn.status({ paused: true })'],
])('Mute is held again and again, and let go of when %s', async (_, happens) => {
  const page = await openOnAir();
  await page.getByRole('button', { name: 'Mute (hold)' }).hover();
  await page.mouse.down();
  await until('a second hold', async () => (await called(page, 'holdMute')).length > 1);
  await page.evaluate(happens);
  await until('the end', async () => (await called(page, 'letGoOfMute')).length > 0);
  const held = await called(page, 'holdMute', 'letGoOfMute');
  await page.mouse.up();
  await page.waitForTimeout(600);
  expect(await called(page, 'holdMute', 'letGoOfMute')).toEqual(held);
});

/** Where all that can be pressed stands, by its name. */
const PLACES = `Object.fromEntries(
  [...document.querySelectorAll('.broadcast :is(button, label)')]
    .filter((control) => control.checkVisibility())
    .map((control) => {
      const { left, top: y, width, height } = control.getBoundingClientRect();
      const top = y + (control.closest('.scroll')?.scrollTop ?? 0);
      return [control.ariaLabel ?? control.innerText, [left, top, width, height].map(Math.round).join()];
    }))`;

test.each([
  [1200, 760],
  [800, 1100],
  [390, 844],
])('on air nothing moves under the hand, at %i by %i', async (width, height) => {
  const page = await openOnAir();
  await page.setViewportSize({ width, height });
  await page.getByRole('button', { name: /listeners now/ }).waitFor();
  const places = () => page.evaluate<Record<string, string>>(PLACES);
  const before = await places();

  async function staysWhile(text: string): Promise<void> {
    await page.getByText(text).filter({ visible: true }).first().waitFor();
    const now = await places();
    const stayed = Object.keys(before).filter((name) => name in now);
    expect(stayed).toEqual(expect.arrayContaining(['Mute (hold)', 'Pause', 'Stop the broadcast']));
    const those = (all: Record<string, string>) => stayed.map((name) => `${name} at ${all[name]}`);
    expect.soft(those(now), text).toEqual(those(before));
  }
  await tellTheStandIn(page, 'status', { warnings: ['inputUnplugged', 'notRecording'] });
  await staysWhile('The microphone that was chosen is not connected');
  await tellTheStandIn(page, 'status', { warnings: [], onAir: 'notReaching' });
  await staysWhile('This device is connected, but Ondraval reads nothing');
  const back = { backOnAirAt: Date.now(), lostForSeconds: 20, sleptAt: Date.now() - 60_000 };
  await tellTheStandIn(page, 'status', back);
  await staysWhile('This device is connected, but Ondraval reads nothing');
  await tellTheStandIn(page, 'status', { onAir: 'onAir' });
  await staysWhile('Back on air at');
  await tellTheStandIn(page, 'answer', 'pause', { ok: false, message: 'It would not.' });
  await press(page, 'Pause');
  // A click that has to be tried again scrolls the page first, which nobody's hand does.
  await page.evaluate('scrollTo(0, 0)');
  await staysWhile('It would not.');
  await tellTheStandIn(page, 'recordings', RECORDINGS);
  await staysWhile('MB sent so far.');
  if (width < 800) return;
  await page.getByRole('button', { name: /^Start this item: 7/ }).click();
  await page.locator('[data-now]', { hasText: 'Local plan' }).waitFor();
  await staysWhile('Now');
});

test('Mute stays held while a notice comes', async () => {
  const page = await openOnAir();
  await page.getByRole('button', { name: 'Mute (hold)' }).hover();
  await page.mouse.down();
  await tellTheStandIn(page, 'recordings', RECORDINGS);
  await page.getByRole('list', { name: "This device's recordings" }).waitFor();
  await until('a third hold', async () => (await called(page, 'holdMute')).length > 2);
  expect(await called(page, 'letGoOfMute')).toEqual([]);
  await page.mouse.up();
  await until('the end', async () => (await called(page, 'letGoOfMute')).length > 0);
});

test('the level moves on every frame without the page being laid out again', async () => {
  const page = await openOnAir();
  await page.evaluate(`setInterval(() =>
    standIn.level({ peak: -9 - 9 * Math.random(), average: -23 }), 50)`);
  await page.getByText('Good', { exact: true }).filter({ visible: true }).waitFor();
  const session = await page.context().newCDPSession(page);
  await session.send('Performance.enable');
  const layouts = async () => {
    const { metrics } = await session.send('Performance.getMetrics');
    return metrics.find(({ name }) => name === 'LayoutCount')?.value ?? Number.NaN;
  };
  const before = await layouts();
  const readings = page.evaluate<number>(`new Promise((done) => {
    const seen = new Set();
    (function look() {
      seen.add(document.querySelector('.scale').style.getPropertyValue('--bar'));
      if (seen.size < 30) requestAnimationFrame(look);
      else done(seen.size);
    })();
  })`);
  expect(await readings).toBe(30);
  expect((await layouts()) - before).toBeLessThan(10);
});
