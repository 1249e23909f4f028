/** Every screen that is described for pictures has no faults, and writes nothing to the console. */
import type { Page } from 'playwright-core';
import { afterAll, expect, test } from 'vitest';
import { type Picture, allPictures, createLaneFor } from '../../testing/pictures/picture.ts';
import type { Lane } from '../../testing/screens/lane.ts';
import { startScreensIn } from '../../testing/screens/screens.ts';
import { until } from '../../testing/until.ts';

/** Chromium's own line for each refusal and lost connection, which a screen here may be about. */
const A_REFUSAL =
  /^error: (Failed to load resource: the server responded with a status of|WebSocket connection to)/;

const READS_WITHIN = 2000;
/** What is in view is found at once, but for a computer that has more to do. */
const SHOWN_WITHIN = 10_000;
/** After this, a page whose size changes while it is open has drawn itself again. */
const RESIZED_WITHIN = 500;
/** Long, as the pictures are tried side by side, on a computer that may have more to do. */
const TRIED_WITHIN = 180_000;

/** The window's size as the application opens it, and the same at 200 % zoom. */
const WINDOW = { width: 1200, height: 760 };
const ZOOMED = { width: 600, height: 380 };
/** A browser's window on a small laptop, and a phone on its side. */
const LOW_WINDOWS = [
  { width: 1280, height: 570 },
  { width: 844, height: 390 },
];
/** The smallest window that the screens are made for. */
const SMALLEST = { width: 360, height: 480 };
const STAYS = 'document.scrollingElement.scrollHeight <= document.scrollingElement.clientHeight';
const FITS = 'document.scrollingElement.scrollWidth <= document.scrollingElement.clientWidth';

/** The lanes that are free, with the page that each shows. */
const lanes: { shows: string | undefined; lane: Lane }[] = [];
afterAll(() => Promise.all(lanes.map(({ lane }) => lane.close())));

/** A lane is used again if all went well, as starting one costs more than a picture. */
async function inALane(picture: Picture, use: (lane: Lane) => Promise<void>): Promise<void> {
  const shows = picture.page;
  const free = lanes.findIndex((one) => one.shows === shows);
  const lane = lanes.splice(free, free === -1 ? 0 : 1)[0]?.lane ?? (await createLaneFor(picture));
  try {
    await use(lane);
  } catch (error) {
    await lane.close();
    throw error;
  }
  lanes.push({ shows, lane });
}

test.concurrent.each(await allPictures())('%s', { timeout: TRIED_WITHIN }, (_name, picture) =>
  inALane(picture, (lane) => tryThePicture(picture, lane)),
);

async function tryThePicture(picture: Picture, lane: Lane): Promise<void> {
  const screens = await startScreensIn(lane);
  try {
    picture.council?.(screens.council);
    const openIn = async (window: typeof WINDOW) => {
      const page = await screens.open({ ...picture, ...window, isStill: true });
      await picture.goThere?.(page, screens.council);
      // What the page reads first can lead it to read more. A meeting on air never stops reading.
      await page.waitForLoadState('networkidle', { timeout: READS_WITHIN }).catch(() => {});
      return page;
    };
    const page = await openIn(WINDOW);
    const { inView = [] } = picture;
    const faults = await outOfView(page, inView);
    faults.push(...(await screens.faultsOf(page)));
    if (!(await page.evaluate(STAYS))) faults.push('The page itself scrolls');
    const mayBeFurtherDown = [];
    for (const window of picture.isForLowWindows ? [...LOW_WINDOWS, ZOOMED] : [ZOOMED]) {
      await page.setViewportSize(window);
      const hidden = await outOfView(page, inView, RESIZED_WITHIN);
      if (hidden.length > 0) mayBeFurtherDown.push(window);
    }
    await page.setViewportSize(SMALLEST);
    await until('it to fit', () => page.evaluate(FITS), SHOWN_WITHIN).catch(() =>
      faults.push('It scrolls sideways'),
    );
    await page.close();
    // A page resized while open may have been scrolled. Only one that opens in this size shows what
    // is in view.
    for (const window of mayBeFurtherDown) {
      const again = await openIn(window);
      faults.push(...(await outOfView(again, inView)));
      await again.close();
    }
    expect(faults.filter((fault) => !A_REFUSAL.test(fault))).toEqual([]);
  } finally {
    await screens.close();
  }
}

async function outOfView(
  page: Page,
  texts: readonly string[],
  within = SHOWN_WITHIN,
): Promise<string[]> {
  const faults = [];
  for (const text of texts) {
    if (await isInView(page, text, within)) continue;
    faults.push(`Out of view at ${page.viewportSize()?.width}: ${text}`);
  }
  return faults;
}

type Shown = {
  getBoundingClientRect(): Record<'left' | 'right' | 'top' | 'bottom', number>;
  contains(other: unknown): boolean;
  ownerDocument: { elementFromPoint(x: number, y: number): unknown };
};

/**
 * True when all of the element is in view and nothing covers it: a panel that scrolls can hide it
 * as well as the window's edge. It is sent to the page as text, so it uses nothing from outside.
 */
function isWhole(element: Shown): boolean {
  const { left, right, top, bottom } = element.getBoundingClientRect();
  const [middle, centre] = [(left + right) / 2, (top + bottom) / 2];
  const edges = [
    [left + 2, centre],
    [right - 2, centre],
    [middle, top + 2],
    [middle, bottom - 2],
  ] as const;
  return edges.every(([x, y]) => element.contains(element.ownerDocument.elementFromPoint(x, y)));
}

async function isInView(page: Page, text: string, within: number): Promise<boolean> {
  const shown = page
    .getByRole('button', { name: text, exact: true })
    .or(page.getByText(text, { exact: true }))
    .filter({ visible: true });
  const deadline = Date.now() + within;
  while (Date.now() < deadline) {
    // A dialog's button can have the name of one that lies under it.
    for (const each of await shown.all()) {
      if (await each.evaluate(isWhole).catch(() => false)) return true;
    }
    await page.waitForTimeout(50);
  }
  return false;
}
