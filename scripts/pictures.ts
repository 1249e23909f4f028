/**
 * Takes pictures of the screens, at the sizes that they are made for, and says what axe and the
 * console have to say of each:
 *
 *     npm run pictures                      all of them
 *     npm run pictures -- home sign-in      those whose name begins so
 *
 * They are described in testing/pictures/, and land in run/pictures/.
 */
import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { type Picture, allPictures, createLaneFor } from '../testing/pictures/picture.ts';
import type { Lane } from '../testing/screens/lane.ts';
import { startScreensIn } from '../testing/screens/screens.ts';

const PROJECT = join(import.meta.dirname, '..');
const TAKEN_INTO = join(PROJECT, 'run', 'pictures');
const SIZES = [
  ['', 1280, 800],
  // The application's window as it opens.
  ['-window', 1200, 760],
  // A browser's window on a small laptop.
  ['-low', 1280, 570],
  ['-tablet', 800, 1100],
  ['-phone', 390, 844],
  ['-phone-on-its-side', 844, 390],
] as const;
const SETTLES_WITHIN_MILLISECONDS = 700;

const wanted = process.argv.slice(2);
const pictures = (await allPictures()).filter(
  ([name]) => wanted.length === 0 || wanted.some((begin) => name.startsWith(begin)),
);
if (pictures.length === 0) {
  console.error(`No picture's name begins with ${wanted.join(' or ')}.`);
  process.exit(1);
}
mkdirSync(TAKEN_INTO, { recursive: true });

/** One lane for each page that pictures are taken of. */
const lanes = new Map<string | undefined, Lane>();
for (const [name, picture] of pictures) {
  const lane = lanes.get(picture.page) ?? (await createLaneFor(picture));
  lanes.set(picture.page, lane);
  await take(name, picture, lane);
}
await Promise.all([...lanes.values()].map((lane) => lane.close()));

async function take(name: string, picture: Picture, lane: Lane): Promise<void> {
  const screens = await startScreensIn(lane);
  try {
    picture.council?.(screens.council);
    for (const [size, width, height] of SIZES) {
      const page = await screens.open({ ...picture, width, height });
      await picture.goThere?.(page, screens.council);
      await page.waitForTimeout(SETTLES_WITHIN_MILLISECONDS);
      const path = join(TAKEN_INTO, `${name}${size}.png`);
      await page.screenshot({ path });
      console.log(path);
      for (const fault of new Set(await screens.faultsOf(page))) console.log(`  ${fault}`);
      await page.close();
    }
  } catch (error) {
    process.exitCode = 1;
    console.error(`${name}: ${String(error)}`);
  } finally {
    await screens.close();
  }
}
