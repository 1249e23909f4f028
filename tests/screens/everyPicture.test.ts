/** Every screen that is described for pictures has nothing against it, and says nothing on the console. */
import { expect, test } from 'vitest';
import { allPictures, startScreensFor } from '../../testing/pictures/picture.ts';

/** Chromium's own line for each refusal, which a screen here may be about. */
const A_REFUSAL = /^error: Failed to load resource: the server responded with a status of/;

/** The smallest window that the screens are made for. */
const SMALLEST = { width: 360, height: 480 };
const SCROLLS_SIDEWAYS =
  'document.scrollingElement.scrollWidth > document.scrollingElement.clientWidth';

test.concurrent.each(await allPictures())('%s', async (_name, picture) => {
  const screens = await startScreensFor(picture);
  try {
    picture.council?.(screens.council);
    const page = await screens.open(picture);
    await picture.goThere?.(page, screens.council);
    // Whatever it reads first can bring more.
    await page.waitForLoadState('networkidle');
    const faults = await screens.faultsOf(page);
    await page.setViewportSize(SMALLEST);
    if (await page.evaluate(SCROLLS_SIDEWAYS)) faults.push('It scrolls sideways');
    expect(faults.filter((fault) => !A_REFUSAL.test(fault))).toEqual([]);
  } finally {
    await screens.close();
  }
});
