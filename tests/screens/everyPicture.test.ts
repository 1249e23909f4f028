/** Every screen that is described for pictures has nothing against it, and says nothing on the console. */
import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import type { Pictures } from '../../testing/pictures/picture.ts';
import { startScreens } from '../../testing/screens/screens.ts';

const DESCRIBED_IN = join(import.meta.dirname, '..', '..', 'testing', 'pictures');
/** Chromium's own line for each refusal, which a screen here may be about. */
const A_REFUSAL = /^error: Failed to load resource: the server responded with a status of/;

const all = await Promise.all(
  readdirSync(DESCRIBED_IN).map(
    async (file) => ((await import(join(DESCRIBED_IN, file))) as { pictures?: Pictures }).pictures,
  ),
);
const pictures = all.flatMap((described) => Object.entries(described ?? {}));

test.concurrent.each(pictures)('%s', async (_name, picture) => {
  const screens = await startScreens();
  try {
    picture.council?.(screens.council);
    const page = await screens.open(picture);
    await picture.goThere?.(page, screens.council);
    // Whatever it reads first can bring more.
    await page.waitForLoadState('networkidle');
    const faults = await screens.faultsOf(page);
    expect(faults.filter((fault) => !A_REFUSAL.test(fault))).toEqual([]);
  } finally {
    await screens.close();
  }
});
