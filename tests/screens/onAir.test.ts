/** What only a browser can tell of the screen on air: where the focus goes, and when a hold ends. */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { COUNCIL } from '../../practice/council/example.ts';
import { councilIn } from '../../practice/council/store.ts';
import type { CaptureStatus } from '../../protocol/captureProtocol.ts';
import { LIVE, onAir, RECORDINGS } from '../../testing/pictures/onAir.ts';
import { type Screens, startScreens } from '../../testing/screens/screens.ts';
import { callsOfTheStandIn, tellTheStandIn } from '../../testing/screens/standInDesktop.ts';
import { until } from '../../testing/until.ts';
import { whenSettled } from '../../testing/screens/whenSettled.ts';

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

test('a stop that is cancelled gives the focus back, wherever it was asked', async () => {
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

test('a stop that the tray asks for again is shown again, wherever the officer has gone since', async () => {
  const page = await openOnAir();
  const question = page.getByText('Stop the broadcast? Listeners will hear nothing more');
  for (let time = 1; time <= 2; time += 1) {
    await press(page, 'Meetings');
    await page.getByRole('heading', { name: 'Meetings', exact: true }).waitFor();
    await tellTheStandIn(page, 'askToStop');
    await question.waitFor();
  }
});

test('a stop that the tray asks for moves nothing in the panels beside it', async () => {
  const page = await openOnAir();
  const startOfTheAgenda = page.getByRole('button', { name: /^Start .*Apologies/ });
  const before = await startOfTheAgenda.boundingBox();
  await tellTheStandIn(page, 'askToStop');
  await isFocused(page, 'Stop the broadcast?');
  expect(await startOfTheAgenda.boundingBox()).toEqual(before);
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

test('a device that records nothing claims no recording of what listeners miss', async () => {
  const page = await openOnAir();
  const lost = { link: 'retrying', lostAt: Date.now() - 6000 } as const;
  await tellTheStandIn(page, 'status', { ...lost, warnings: ['notRecording'] });
  await page.getByText('This device is not keeping its own recording').waitFor();
  expect(await page.getByText(/keeps recording|gap is filled/).count()).toBe(0);
  await tellTheStandIn(page, 'status', { warnings: [] });
  await page.getByText('This device keeps recording the whole meeting.').waitFor();

  await tellTheStandIn(page, 'status', { phase: 'resuming', onAir: null });
  await page.getByText('Recording the room. Not yet sending it.').waitFor();
  await tellTheStandIn(page, 'status', { warnings: ['notRecording'] });
  await page.getByText('Not recording the room, and not sending it.').waitFor();
});

test('what the device recorded since it came back is left out when the officer says so', async () => {
  const page = await openOnAir({ unconfirmedSince: Date.now() });
  await press(page, 'Stop the broadcast');
  await press(page, 'It had ended: stop, and leave that recording out');
  await until('the stop', async () => (await called(page, 'stop')).length > 0);
  expect(await called(page, 'stop')).toEqual([['stop', true, 'broadcastPage']]);
});

test('moments after a sleep, one press says that the meeting is over', async () => {
  const wokeAt = Date.now() - 5000;
  const page = await openOnAir();
  await tellTheStandIn(page, 'status', {
    phase: 'resuming',
    onAir: null,
    answerWanted: { because: 'slept', lostAtClock: wokeAt - 60_000, backAtClock: wokeAt },
    beganAgainAt: wokeAt,
    unconfirmedSince: wokeAt,
  });
  await press(page, 'The meeting is over');
  await until('the end', async () => (await called(page, 'giveUp')).length > 0);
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

type Places = Record<string, [left: number, top: number, right: number, bottom: number]>;

/**
 * Where each thing that can be pressed lies in the window now, by what it is. The list of microphones
 * opens in the place of the button that opens it.
 */
const PLACES = `Object.fromEntries(
  [...document.querySelectorAll('.broadcast :is(button, label, [role=tab])')].flatMap((control) => {
    const { left, top, right, bottom } = control.getBoundingClientRect();
    const hit = document.elementFromPoint((left + right) / 2, (top + bottom) / 2);
    if (control.closest('.microphone') || !control.contains(hit)) return [];
    const name = control.ariaLabel ?? control.textContent.trim();
    const is = name.replace('Resume', 'Pause').replace(/ needs a look$/, '').split(' now')[0];
    return [[is, [left, top, right, bottom].map(Math.round)]];
  }))`;

/** Lists what has moved, and what now lies where something else did. */
function moved(before: Places, now: Places): string[] {
  return Object.entries(now).flatMap(([name, place]) =>
    Object.entries(before)
      .filter(([was, [left, top, right, bottom]]) =>
        was === name
          ? String(place) !== String([left, top, right, bottom])
          : place[0] < right && left < place[2] && place[1] < bottom && top < place[3],
      )
      .map(([was, then]) => `${name} at ${place.join()}, where ${was} was at ${then.join()}`),
  );
}

const HEARD: Partial<CaptureStatus> = {
  onAir: 'onAir',
  link: 'connected',
  lostAt: 0,
  muted: false,
  adjournmentSound: false,
  paused: false,
  warnings: [],
};

/** All that can happen to a meeting on air, and what the screen then says. */
const CHANGES: readonly (readonly [Partial<CaptureStatus>, string])[] = [
  [{ muted: true }, 'Muted'],
  [{ adjournmentSound: true }, 'Adjournment sound'],
  [{ warnings: ['silenced', 'notRecording'] }, 'No sound is coming from the microphone.'],
  [{ warnings: ['inputUnplugged'] }, 'The microphone that was chosen is not connected'],
  [{ onAir: 'notReaching' }, 'This device is connected, but Ondraval reads nothing'],
  [{ onAir: 'notReaching', warnings: ['silenced'] }, 'No sound is coming from the microphone.'],
  [{ onAir: 'noLongerLive' }, 'Ondraval no longer shows this meeting as live.'],
  [{ onAir: 'paused', paused: true, pausedForSeconds: 4000 }, 'Paused for'],
  [{ onAir: 'starting' }, 'Resuming…'],
  [{ onAir: 'notReaching', link: 'retrying', lostAt: 1 }, 'Reconnecting'],
  [{ backOnAirAt: Date.now(), lostForSeconds: 20 }, 'On air'],
];

/** The window as it opens, a tablet held upright, a phone, and the window at 200 % zoom. */
const SIZES = [
  [1200, 760, 'Full Council'],
  [1200, 760, 'Overview and Scrutiny Committee'],
  [1200, 760, 'Strategic Planning and Transport Overview Committee'],
  [800, 1100, 'Full Council'],
  [390, 844, 'Full Council'],
  [600, 380, 'Full Council'],
] as const;

test('through a whole meeting, nothing comes to lie where something else was pressed', async () => {
  // On a busy computer this lasts until the listeners are read again, and another number of them
  // would be taken for another control.
  councilIn(screens.council.store, COUNCIL).listeners = Array.from({ length: 60 }, () => 84);
  await Promise.all(
    SIZES.map(([width, height, title]) => leadThroughAMeeting(width, height, title)),
  );
});

async function leadThroughAMeeting(
  width: number,
  height: number,
  meetingTitle: string,
): Promise<void> {
  const page = await openOnAir({ meetingTitle });
  await page.setViewportSize({ width, height });
  await page.locator('.agenda__start').nth(1).waitFor({ state: 'attached' });
  // The officer has scrolled to what is pressed next.
  await page.evaluate(`scrollBy(0, 150);
    document.querySelector('[role=region][aria-label=Agenda]')?.scrollBy(0, 90)`);
  const seen: [string, Places][] = [];

  async function staysWhile(text: string): Promise<void> {
    await page.getByText(text).filter({ visible: true }).first().waitFor();
    await whenSettled(page);
    const now = await page.evaluate<Places>(PLACES);
    for (const [said, before] of seen) {
      expect
        .soft(moved(before, now), `from "${said}" to "${text}" of ${meetingTitle} at ${width}`)
        .toEqual([]);
    }
    seen.push([text, now]);
  }
  await staysWhile('On air');
  const pressedMost = ['Pause', 'Adjournment sound', 'Public broadcast', 'Stop the broadcast'];
  expect(Object.keys(seen[0]?.[1] ?? {})).toEqual(expect.arrayContaining(pressedMost));
  for (const [status, text] of CHANGES) {
    await tellTheStandIn(page, 'status', { ...HEARD, ...status });
    await staysWhile(text);
  }
  await tellTheStandIn(page, 'answer', 'pause', { ok: false, message: 'It would not.' });
  await page.getByRole('button', { name: 'Pause', exact: true }).dispatchEvent('click');
  await staysWhile('It would not.');
  await tellTheStandIn(page, 'recordings', RECORDINGS);
  await staysWhile('MB sent so far.');
}

test('Mute stays held while a notice comes and the connection goes', async () => {
  const page = await openOnAir();
  await page.getByRole('button', { name: 'Mute (hold)' }).hover();
  await page.mouse.down();
  await tellTheStandIn(page, 'recordings', RECORDINGS);
  await page.getByRole('list', { name: "This device's recordings" }).waitFor();
  await tellTheStandIn(page, 'status', { link: 'retrying', lostAt: 1 });
  await page.getByText('Reconnecting', { exact: true }).waitFor();
  await until('holds after that', async () => (await called(page, 'holdMute')).length > 4);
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
