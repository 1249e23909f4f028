/** The window's first picture, from the start of the program on, and what the screens load for it. */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { gzipSync } from 'node:zlib';
import { startOndraval } from '../testing/application/ondraval.ts';

const TIMES = 5;
const NO_SERVER = 'http://127.0.0.1:9';
const SCREENS = join(import.meta.dirname, '..', 'out', 'screens');
const KILOBYTES_ALLOWED = 200;

const WHAT_IT_LOADED = `performance.getEntriesByType('resource').map(({ name }) => new URL(name).pathname)`;
/** When the first picture was drawn, by the computer's clock. */
const FIRST_PICTURE_AT = `new Promise((resolve) => {
  new PerformanceObserver((list) => {
    const [first] = list.getEntriesByName('first-contentful-paint');
    if (first) resolve(performance.timeOrigin + first.startTime);
  }).observe({ type: 'paint', buffered: true });
})`;

export async function run(): Promise<void> {
  const pictures: number[] = [];
  let kilobytes = 0;
  for (let time = 1; time <= TIMES; time += 1) {
    // The page gives its picture's time in milliseconds since 1970, from another process, so the
    // start is taken in the same terms; performance.now() would count from this process's own
    // start.
    const began = Date.now();
    const ondraval = await startOndraval({ vorbelsUrl: NO_SERVER });
    try {
      const page = await ondraval.page();
      // Waits for the promise in the page. The observer asks for buffered entries, so a picture
      // drawn before this call still resolves it.
      pictures.push((await page.evaluate<number>(FIRST_PICTURE_AT)) - began);
      const loaded = await page.evaluate<string[]>(WHAT_IT_LOADED);
      // The document itself is not among a page's resource entries, so it is added by hand. A path
      // that is not in the built screens makes the read throw.
      const files = ['index.html', ...loaded].map((path) => readFileSync(join(SCREENS, path)));
      // Set anew on each start: the last one's total, in thousands of bytes, is what is judged.
      kilobytes = files.reduce((sum, file) => sum + gzipSync(file).length, 0) / 1000;
    } finally {
      await ondraval.end();
    }
  }
  const [fastest = NaN] = pictures.toSorted((one, other) => one - other);
  console.table({
    'first picture of the window, at best': `${fastest.toFixed(0)} ms`,
    'loaded for it, compressed (aim: under 200 kB)': `${kilobytes.toFixed(0)} kB`,
  });
  // Of the two figures, only the weight is held to a limit.
  if (kilobytes > KILOBYTES_ALLOWED) throw new Error('the screens load too much at their start');
}
