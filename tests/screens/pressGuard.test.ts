/** Which presses of a hand are taken, on a page whose controls come, move and change. */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type Screens, startScreens } from '../../testing/screens/screens.ts';

let screens: Screens;
beforeAll(async () => void (screens = await startScreens()));
afterAll(() => screens.close());

/** Longer than what has moved takes no press. */
const A_MOMENT_MILLISECONDS = 800;

/** In front of the application: two buttons, and a third that must be scrolled to. */
const CONTROLS = `
  document.body.insertAdjacentHTML('beforeend', \`
    <div id="page" style="position: fixed; inset: 0; z-index: 9; overflow: auto; background: white">
      <div id="above"></div>
      <button id="first" style="display: block; block-size: 40px">Pause</button>
      <button id="second" style="display: block; block-size: 40px"><label>Stop</label></button>
      <div id="below" style="block-size: 2000px"></div>
      <button id="last" style="display: block; block-size: 40px">Leave</button>
    </div>\`);
  window.pressed = [];
  window.isTaken = (button) =>
    button.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true, cancelable: true }));
  page.onclick = ({ target }) => target !== page && pressed.push(target.closest('button').id);`;

async function open(): Promise<{ page: Page; press: (button: string) => Promise<string> }> {
  const page = await screens.open();
  await page.evaluate(CONTROLS);
  await page.waitForTimeout(A_MOMENT_MILLISECONDS);
  return {
    page,
    // Where it stands now, as a hand does: a locator's click would wait until it is taken.
    async press(button) {
      const { x = 0, y = 0 } = (await page.locator(`#${button}`).boundingBox()) ?? {};
      await page.mouse.click(x + 8, y + 8);
      return page.evaluate<string>('pressed.splice(0).join()');
    },
  };
}

test.each([
  ['a line comes above it', 'above.textContent = "Reconnecting"; above.style.blockSize = "40px"'],
  ['something above it grows', 'above.style.blockSize = "40px"'],
  ['its meaning changes', 'second.textContent = "Start"'],
  ['a control in it changes', 'second.firstChild.firstChild.data = "Start"'],
  ['another takes its place', 'second.replaceWith(second.cloneNode(true))'],
  ['the page scrolls by itself', 'page.scrollTop = 20'],
])('no press is taken for a moment when %s', async (_, change) => {
  const { page, press } = await open();
  // In the page, as a press from here can take longer than a moment to arrive.
  expect(await page.evaluate(`{ ${change} } Promise.resolve().then(() => isTaken(second))`)).toBe(
    false,
  );
  await page.waitForTimeout(A_MOMENT_MILLISECONDS);
  expect(await press('second')).toBe('second');
});

test('what a closed dialog stood over takes no press either, and what it did not does', async () => {
  const { page } = await open();
  await page.evaluate(`above.innerHTML =
    '<div role="dialog" style="position: absolute; inset: 0 auto auto 0"><button>Cancel</button></div>'`);
  await page.waitForTimeout(A_MOMENT_MILLISECONDS);
  expect(await page.evaluate('above.replaceChildren(); [isTaken(first), isTaken(second)]')).toEqual(
    [false, true],
  );
});

test('no press is taken by what comes after a swipe, though what the finger was put on has gone', async () => {
  const { page } = await open();
  const browser = await page.context().newCDPSession(page);
  await browser.send('Emulation.setTouchEmulationEnabled', { enabled: true });
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...ys: number[]) =>
    browser.send('Input.dispatchTouchEvent', { type, touchPoints: ys.map((y) => ({ x: 300, y })) });
  // How far a swipe goes isn't always the same, so the button stays in view.
  await page.evaluate(`second.style.position = 'fixed';
    page.onscrollend = () => (window.hasEnded = true)`);
  await touch('touchStart', 400);
  for (const y of [390, 380, 370]) await touch('touchMove', y);
  await expect.poll(() => page.evaluate('page.scrollTop')).toBeGreaterThan(0);
  await page.evaluate('below.replaceWith(below.cloneNode())');
  await touch('touchEnd');
  await expect.poll(() => page.evaluate('window.hasEnded')).toBe(true);
  await page.waitForTimeout(A_MOMENT_MILLISECONDS);
  // Not by a press, which would end the swipe.
  await page.evaluate(`second.replaceWith(second.cloneNode(true));
    new Promise((marked) =>
      new MutationObserver(marked).observe(second, { attributeFilter: ['data-not-yet'] }))
      .then(() => {})`);
});

test.each(['second', 'last'])(
  'a second Enter sends no form whose button has changed, in view or not: the %s',
  async (button) => {
    const { page } = await open();
    await page.evaluate(`{
      const form = document.createElement('form');
      form.onsubmit = (sent) => { sent.preventDefault(); pressed.push('sent'); };
      ${button}.before(form);
      form.append(${button});
      window.send = () => Promise.resolve().then(() => {
        form.requestSubmit(${button});
        return pressed.splice(0).join();
      });
    }`);
    expect(await page.evaluate(`above.style.blockSize = '40px'; send()`)).toBe('sent');
    expect(await page.evaluate(`${button}.textContent = 'Save'; send()`)).toBe('');
    await page.waitForTimeout(A_MOMENT_MILLISECONDS);
    expect(await page.evaluate('send()')).toBe('sent');
  },
);

test('a press is taken by what stood still, what was scrolled to, and what a key presses', async () => {
  const { page, press } = await open();
  await page.evaluate(`first.textContent = 'Resume'; below.textContent = 'A line below'`);
  expect(await press('second')).toBe('second');

  await page.mouse.wheel(0, 5000);
  await expect.poll(() => page.evaluate('page.scrollTop')).toBeGreaterThan(1000);
  expect(await press('last')).toBe('last');

  await page.evaluate(`last.focus(); below.style.blockSize = '1900px'`);
  await page.keyboard.press('Enter');
  expect(await page.evaluate('pressed.join()')).toBe('last');
});

test('a screen reader presses the control that it names, though that has just moved', async () => {
  const { page } = await open();
  // These are the events that Chromium sends for it.
  const press = `Promise.resolve().then(() => {
    const all = { bubbles: true, cancelable: true };
    second.dispatchEvent(new PointerEvent('pointerdown', { ...all, pointerType: 'mouse', buttons: 1 }));
    second.dispatchEvent(new PointerEvent('click', { ...all, pointerType: 'mouse', detail: 1 }));
    return pressed.join();
  })`;
  expect(await page.evaluate(`above.style.blockSize = '40px'; ${press}`)).toBe('second');
});

test.each([
  ['says a time', 'setInterval(() => (second.textContent = `Stop ${Date.now()}`), 50)'],
  ['stands on a page that changes', 'setInterval(() => (below.textContent = Date.now()), 50)'],
  ['never comes to rest', 'setInterval(() => (second.textContent += "."), 50)'],
  ['the guard has failed on', 'second.checkVisibility = null'],
])('presses are taken by what %s', async (_, change) => {
  const { page, press } = await open();
  await page.evaluate(`second.textContent = 'Stop 1'; ${change}; 0`);
  await page.waitForTimeout(3 * A_MOMENT_MILLISECONDS);
  expect(await press('second')).toBe('second');
});

test('a press that has begun is taken, though what it is on moves a little before it ends', async () => {
  const { page } = await open();
  const { x = 0, y = 0 } = (await page.locator('#second').boundingBox()) ?? {};
  await page.mouse.move(x + 8, y + 30);
  await page.mouse.down();
  await page.evaluate('above.style.blockSize = "12px"');
  await page.waitForTimeout(200);
  await page.mouse.up();
  expect(await page.evaluate('pressed.join()')).toBe('second');
});
