/**
 * The desk of a council with years of meetings: what each letter of a search costs the page's
 * processor, and what each key does in the transcript of a very long meeting.
 */
import type { Browser, Page } from 'playwright-core';
import { COUNCIL, FORUM } from '../practice/council/example.ts';
import { type Meeting, councilIn } from '../practice/council/store.ts';
import { linesSaid } from '../practice/transcription/spokenLines.ts';
import { openAMeeting } from '../testing/screens/openAMeeting.ts';
import { startScreens } from '../testing/screens/screens.ts';
import { whenSettled } from '../testing/screens/whenSettled.ts';
import { processorTimeOfTheMainThread } from './measuring/processorTime.ts';

const MEETINGS = 5000;
const LINES = 8000;
const SECONDS_A_LINE = 12;
const TYPED = 'planning committee of the borough council';
const TIMES = 3;
/** The time of one frame on the screen. */
const MILLISECONDS_ALLOWED = 16;
const ONE_DAY_MILLISECONDS = 86_400_000;

export async function run(): Promise<void> {
  const screens = await startScreens();
  try {
    const { meetings, transcripts } = councilIn(screens.council.store, COUNCIL);
    const forum = meetings.get(FORUM) as Meeting;
    for (let past = 1; meetings.size < MEETINGS; past += 1) {
      const date = new Date(Date.parse(forum.date) - past * ONE_DAY_MILLISECONDS).toISOString();
      meetings.set(past, { ...forum, title: `Planning Committee of the Borough ${past}`, date });
    }
    const transcript = transcripts.get(FORUM);
    if (transcript) transcript.lines = linesSaid(0, LINES * SECONDS_A_LINE);

    const page = await screens.open({ signedInAs: 1, width: 1200, height: 760 });
    await page.getByRole('button', { name: 'Meetings', exact: true }).click();
    await whenSettled(page);
    await page.getByRole('tab', { name: /^Past/ }).click();
    await page.getByLabel('Search meetings by name').focus();
    const letter = await costOfAKey(page);

    await openAMeeting(page, 'Past', 'Town centre forum', 'Transcript');
    const line = page.getByRole('textbox', { name: /said at 0:00:12$/ });
    await line.click();
    const key = await costOfAKey(page);

    console.table({
      [`a letter of a search in ${MEETINGS} meetings`]: `${letter.toFixed(1)} ms`,
      [`a key in a transcript of ${LINES} lines`]: `${key.toFixed(1)} ms`,
    });
    if (Math.max(letter, key) > MILLISECONDS_ALLOWED) throw new Error('a key takes too long');
  } finally {
    await screens.close();
  }
}

/** The least time that a key takes on the page's own thread, with all that it leads to. */
async function costOfAKey(page: Page): Promise<number> {
  const session = await (page.context().browser() as Browser).newBrowserCDPSession();
  const { processInfo } = await session.send('SystemInfo.getProcessInfo');
  const renderers = processInfo.filter(({ type }) => type === 'renderer');
  const [busiest] = renderers.toSorted((one, other) => other.cpuTime - one.cpuTime);
  const spent = () => processorTimeOfTheMainThread(busiest?.id ?? NaN);
  const costs: number[] = [];
  for (let time = 1; time <= TIMES; time += 1) {
    await page.keyboard.press('Control+A');
    await page.waitForTimeout(1000);
    const before = spent();
    await page.keyboard.type(TYPED, { delay: 100 });
    await page.waitForTimeout(1000);
    costs.push((spent() - before) / TYPED.length);
  }
  return Math.min(...costs);
}
