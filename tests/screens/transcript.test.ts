/*
 * Drives the transcript and summary screens in a real browser while the council's store is changed
 * behind them, as a new broadcast or a colleague would change it. The tests share one set of
 * screens and one store, so what a test alters or saves is still there for those after it. Most
 * begin with `open`, which gives the page a clock that the test can run forward, then act through
 * the page and compare both what it shows and what the store holds. Requests are held back where
 * the order of typing and answering matters.
 */
import { setTimeout } from 'node:timers/promises';
import type { Locator, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { COUNCIL, FORUM, MEETING_DUE_NOW } from '../../practice/council/example.ts';
import { councilIn } from '../../practice/council/store.ts';
import { openAMeeting } from '../../testing/screens/openAMeeting.ts';
import { type Screens, startScreens } from '../../testing/screens/screens.ts';

const TEST_TAKES_AT_MOST_MILLISECONDS = 180_000;
/**
 * Passed to the waits and polls. It counts real time, not the time of the page's own clock, which
 * the tests run forward separately.
 */
const WITHIN = { timeout: 30_000 };
const ONE_MINUTE_MILLISECONDS = 60_000;
const NETWORK_DELAY_MILLISECONDS = 40;

let screens: Screens;
beforeAll(async () => {
  screens = await startScreens();
}, TEST_TAKES_AT_MOST_MILLISECONDS);
afterAll(() => screens.close());

/** Opens a page whose clock is the test's, from its first timer on. */
async function open(): Promise<Page> {
  const page = await screens.open({ signedInAs: 1 });
  // The page has already started timers by the real clock when `screens.open` returns. The reload
  // starts it again with the installed clock, so that `runFor` reaches them all.
  await page.clock.install();
  await page.reload();
  return page;
}

/**
 * The words directly before the time and the `$` after it pin the whole time: '0:10:00' finds
 * neither a line at 10:10:00 nor a name that goes on after the time.
 */
const lineAt = (page: Page, time: string) =>
  page.getByRole('textbox', { name: new RegExp(`said at ${time}$`) });

/** Leaves out the faults of answers that say there is no such thing. */
async function faultsOf(page: Page): Promise<string[]> {
  const found = await screens.faultsOf(page);
  return found.filter((fault) => !fault.includes('status of 404'));
}

test(
  'a meeting is broadcast again while a line of it is being typed, and ends',
  { timeout: TEST_TAKES_AT_MOST_MILLISECONDS },
  async () => {
    const council = councilIn(screens.council.store, COUNCIL);
    // The two calls below differ in `startedAtMs` alone. The meeting's id stays the same, so the
    // later start is what tells the second broadcast from the first.
    const broadcast = (startedAtMs: number) =>
      Object.assign(council, {
        action: 'streaming',
        eventId: MEETING_DUE_NOW,
        lastBroadcastEventId: MEETING_DUE_NOW,
        startedAtMs,
      });
    broadcast(Date.now() - 2 * ONE_MINUTE_MILLISECONDS);
    const page = await open();
    await openAMeeting(page, 'Upcoming', 'Full Council', 'Transcript');
    const line = lineAt(page, '0:00:12');
    await line.fill('Helen ran the survey over the');
    // Runs the page's timers while the line is half typed, so that whatever the page reads again
    // in those 15 seconds has its chance to overwrite the field.
    await page.clock.runFor(15_000);
    await line.press('End');
    await line.pressSequentially(' summer.');
    expect(await line.inputValue()).toBe('Helen ran the survey over the summer.');

    broadcast(Date.now() - ONE_MINUTE_MILLISECONDS);
    const said = page.getByRole('alert');
    await expect
      .poll(async () => {
        // Timers are run forward, but answers still take real time to arrive, so the clock is
        // moved again at each try until the message is there.
        await page.clock.runFor(15_000);
        return said.allTextContents();
      }, WITHIN)
      .toEqual([
        'This meeting was broadcast again after you opened this transcript, so your changes were not saved and have been cleared. The transcript now shows the new broadcast.',
      ]);
    // The typed line ended in “summer.” and the transcript's own goes on with “summer, so”. The
    // comma therefore shows that the typing was cleared and not merely left standing.
    expect(await line.inputValue()).toMatch(/^Helen ran the survey over the summer, so/);
    expect(await page.getByRole('button', { name: /^Save the line/ }).isDisabled()).toBe(true);
    // No request but reads may have been made. The list belongs to the shared screens, so this
    // check has to come before the tests that save lines.
    const changes = screens.council.transcription.asked.filter(({ method }) => method !== 'GET');
    expect(changes).toEqual([]);

    Object.assign(council, { action: 'offline', eventId: null, stoppedAtMs: Date.now() });
    const saysOnAir = page.getByText(/^This meeting is on air\./);
    await expect
      .poll(async () => {
        await page.clock.runFor(15_000);
        return saysOnAir.count();
      }, WITHIN)
      .toBe(0);

    // The summary comes only some time after the meeting has ended.
    const transcript = council.transcripts.get(MEETING_DUE_NOW);
    if (!transcript) throw new Error('no transcript');
    const { summary } = transcript;
    // The summary is kept aside and the same object is put back further down, so later tests still
    // find it in the store.
    transcript.summary = null;
    await page.getByRole('tab', { name: 'Summary' }).click();
    await page.getByText('The summary is written when the meeting ends.').waitFor(WITHIN);
    transcript.summary = summary;
    await page.clock.runFor(15_000);
    await page.getByLabel("The meeting's summary").waitFor(WITHIN);
    expect(await faultsOf(page)).toEqual([]);
  },
);

test(
  'a transcript on its own plays from its lines, and asks before a typed summary is lost',
  { timeout: TEST_TAKES_AT_MOST_MILLISECONDS },
  async () => {
    const { meetings } = councilIn(screens.council.store, COUNCIL);
    const forum = meetings.get(FORUM);
    // With the meeting gone and its transcript still in the store, the transcript stands on its
    // own. The meeting has to be put back, as later tests open it from the Past list.
    meetings.delete(FORUM);
    const page = await open();
    await page.getByRole('button', { name: 'Meetings', exact: true }).click();
    const transcripts = page.getByRole('tab', { name: 'With a transcript' });
    await transcripts.waitFor();
    // The meeting comes only after the desk has read its list.
    if (forum) meetings.set(FORUM, forum);
    await transcripts.click();
    await page.getByRole('button', { name: /^Town centre forum, / }).click();
    await lineAt(page, '0:10:00').click();
    await page.getByRole('button', { name: 'Play from this line, 0:10:00' }).click(WITHIN);
    // The player counts in seconds, so the line at 0:10:00 starts at 600. A position above 600
    // shows that the recording is playing and has not just jumped there.
    const position = () =>
      page.locator('audio').evaluate((audio: { currentTime: number }) => audio.currentTime);
    await expect.poll(position, WITHIN).toBeGreaterThan(600);
    // The recording plays on while the next line is chosen.
    await lineAt(page, '0:10:12').click();
    const before = await position();
    await expect.poll(position, WITHIN).toBeGreaterThan(before);

    await lineAt(page, '0:10:12').fill('As it was said.');
    const next = lineAt(page, '0:10:24');
    // Measured before the save and compared after its message has come: neither may push the next
    // line from under the hand that is about to click it.
    const place = await next.boundingBox();
    await page.getByRole('button', { name: 'Save the line at 0:10:12' }).click();
    await page.getByText('Saved the line at 0:10:12.').waitFor(WITHIN);
    expect(await next.boundingBox()).toEqual(place);

    const speaker = page.getByRole('combobox', { name: 'Speaker 1' });
    await speaker.click();
    await page.keyboard.type('Helen');
    // The keys go to whatever has the focus, so the exact value shows that the click left the
    // field ready for typing and that nothing was added to the letters.
    expect(await speaker.inputValue()).toBe('Helen');

    await page.getByLabel("The meeting's summary").fill('They chose the second drawing.');
    await page.getByRole('button', { name: 'Back' }).click();
    await page.getByText('Go back without saving? What you have changed here').waitFor(WITHIN);
    expect(await faultsOf(page)).toEqual([]);
  },
);

test('lines are corrected one after the other by mouse', async () => {
  const page = await open();
  await openAMeeting(page, 'Past', 'Town centre forum', 'Transcript');
  await page.route('**', async (route) => {
    // This `setTimeout` comes from `node:timers/promises` and can be awaited. It holds each
    // request for 40 milliseconds, so that the page is used while answers are still on their way.
    await setTimeout(NETWORK_DELAY_MILLISECONDS);
    await route.continue();
  });
  // Clicks where the element is now, as a hand does: a locator's click would wait until it can be
  // taken.
  const click = async (what: Locator) => {
    // The box is measured from the window's corner, as the mouse is, and the click lands 8 pixels
    // inside it. An element without a box gives a click at 8, 8, and the miss shows in the checks
    // that follow.
    const { x = 0, y = 0 } = (await what.boundingBox()) ?? {};
    await page.mouse.click(x + 8, y + 8);
  };
  // A locator's click scrolls its line into view first, which the mouse clicks in the loop do not
  // do. The three lines are close together, 12 seconds apart.
  await lineAt(page, '0:10:00').click();
  for (const time of ['0:10:00', '0:10:12', '0:10:24']) {
    const line = lineAt(page, time);
    await click(line);
    await page.keyboard.press('Home');
    // At a hand's pace: the button has only just come.
    await page.keyboard.type('So: ', { delay: 150 });
    expect(await line.inputValue()).toMatch(/^So: /);
    await click(page.getByRole('button', { name: `Save the line at ${time}` }));
    await page.getByText(`Saved the line at ${time}.`).first().waitFor();
  }
});

test('the Tab key passes no markers on its way to the tabs, and comes to the speakers before the lines', async () => {
  const page = await open();
  await openAMeeting(page, 'Past', 'Town centre forum', 'Transcript');
  // The markers have to be there before the keys are pressed, or finding none on the way would
  // prove nothing.
  await page.locator('.waveform__marker').first().waitFor();
  await lineAt(page, '0:00:00').waitFor();
  await page.getByRole('heading', { level: 1 }).focus();
  const passed: string[] = [];
  // Stops at the first line of the transcript, or after 40 presses. Were the lines to come before
  // the speakers, 'Speaker 1' would never be recorded, its index would be -1 and the last check
  // would fail.
  while (passed.length < 40 && !passed.at(-1)?.includes('said at')) {
    await page.keyboard.press('Tab');
    passed.push(await page.evaluate<string>(NAME_OF_THE_FOCUSED));
  }
  expect(passed.filter((name) => name.includes('Play from here'))).toEqual([]);
  expect(passed.indexOf('Transcript')).toBeGreaterThan(0);
  expect(passed.indexOf('Speaker 1')).toBeGreaterThan(passed.indexOf('Transcript'));
});

/**
 * Kept as text because it runs in the page. A field's label comes before `ariaLabel`, and the
 * element's own text is the last resort. It may stand below the test that uses it, as tests run
 * after the whole module has been read.
 */
const NAME_OF_THE_FOCUSED = `(({ ariaLabel, labels, textContent }) =>
  labels?.[0]?.textContent ?? ariaLabel ?? textContent)(document.activeElement)`;

test('what is typed in the next line while one is saved is kept, and given back if a colleague takes it out', async () => {
  const transcript = councilIn(screens.council.store, COUNCIL).transcripts.get(FORUM);
  if (!transcript) throw new Error('no transcript');
  const page = await open();
  await openAMeeting(page, 'Past', 'Town centre forum', 'Transcript');
  // Works as a gate: saves of lines wait until `answers.resolve()` and later ones pass straight
  // through, which the second save of this test relies on.
  const answers = Promise.withResolvers<void>();
  await page.route('**/segments/*', async (route) => {
    await answers.promise;
    await route.continue();
  });
  const [first, next] = [lineAt(page, '0:20:00'), lineAt(page, '0:20:12')];
  await first.fill('As it was said.');
  await page.getByRole('button', { name: 'Save the line at 0:20:00' }).click();
  await next.click();
  await page.keyboard.press('Control+A');
  await page.keyboard.type('This came ');
  answers.resolve();
  await page.getByText('Saved the line at 0:20:00.').waitFor(WITHIN);
  // Typed without clicking again, so the save must have left the focus, the caret and the
  // half-typed words alone for the two parts to join.
  await page.keyboard.type('after it.');
  expect(await next.inputValue()).toBe('This came after it.');
  const textOf = (seconds: number) => transcript.lines.find(({ start }) => start === seconds)?.text;
  expect(textOf(1200)).toBe('As it was said.');

  // Takes out the line at 0:20:12, which is 20 × 60 + 12 = 1212 seconds, while the page still
  // holds unsaved words for it. The next save is what brings the page to notice.
  transcript.lines = transcript.lines.filter(({ start }) => start !== 1212);
  await first.fill('As it was said then.');
  await page.getByRole('button', { name: 'Save the line at 0:20:00' }).click();
  await page.getByText('You had typed: “This came after it.”').waitFor(WITHIN);
  expect([textOf(1200), await first.inputValue()]).toEqual(Array(2).fill('As it was said then.'));
  expect(await faultsOf(page)).toEqual([]);
});

test('whoever has scrolled on while a line is saved stays where they are', async () => {
  const page = await open();
  await openAMeeting(page, 'Past', 'Town centre forum', 'Transcript');
  const answers = Promise.withResolvers<void>();
  await page.route('**/segments/*', async (route) => {
    await answers.promise;
    await route.continue();
  });
  const line = lineAt(page, '0:05:00');
  await line.fill('As it was said.');
  await page.getByRole('button', { name: 'Save the line at 0:05:00' }).click();
  await page.mouse.wheel(0, 2000);
  // The wheel turns downwards, so the line leaves over the top edge and its `y` falls to 0 or
  // below. A line without a box counts as out of view too.
  const isInView = async () => ((await line.boundingBox())?.y ?? 0) > 0;
  // The wheel event returns before the scrolling is done, hence the poll. The save is let through
  // only once the line is out of view.
  await expect.poll(isInView).toBe(false);
  answers.resolve();
  await page.getByText('Saved the line at 0:05:00.').waitFor(WITHIN);
  expect(await isInView()).toBe(false);
});

test(
  'a summary that a colleague has put right is not published in its old text',
  { timeout: TEST_TAKES_AT_MOST_MILLISECONDS },
  async () => {
    const { summary } = councilIn(screens.council.store, COUNCIL).transcripts.get(FORUM) ?? {};
    if (!summary) throw new Error('no summary');
    summary.held = true;
    const page = await open();
    await openAMeeting(page, 'Past', 'Town centre forum', 'Summary');
    const field = page.getByLabel("The meeting's summary");
    const press = (name: string) => page.getByRole('button', { name, exact: true }).click();
    const putRight = 'They heard what the survey said.';
    await field.waitFor();
    // Changed after the page has read the summary, so the page asks to publish a text that is no
    // longer the one in the store.
    Object.assign(summary, { text: putRight, held: true });
    await press('Publish this summary');
    await press('Publish it');
    await page.getByText('read it as it is now. The summary has not been published.').waitFor();
    expect([await field.inputValue(), summary.held]).toEqual([putRight, true]);

    await field.fill('They heard the survey.');
    // This time there is unsaved typing. The field must keep it and tell the colleague's text in a
    // message, whereas above, with nothing typed, the field took the new text.
    Object.assign(summary, { text: 'They talked about the survey.' });
    // The second click must not save what the first has found to be changed.
    await page.getByRole('button', { name: 'Save the summary' }).dblclick();
    await page.getByText('The summary is now “They talked about the survey.”').waitFor();
    expect([await field.inputValue(), summary.text]).toEqual([
      'They heard the survey.',
      'They talked about the survey.',
    ]);
    await press('Save the summary');
    await page.getByText('Saved the summary. The public can read it again.').waitFor();
    // Looked up again from the store, so the check holds even if saving puts another object in
    // place of `summary`.
    expect(councilIn(screens.council.store, COUNCIL).transcripts.get(FORUM)?.summary).toMatchObject(
      {
        text: 'They heard the survey.',
        held: false,
      },
    );
    expect(await faultsOf(page)).toEqual([]);
  },
);

test(
  "a line is being typed when the recording's own transcript takes the old one's place",
  { timeout: TEST_TAKES_AT_MOST_MILLISECONDS },
  async () => {
    const answer = { body: { success: 1, transcribable: 1 } };
    screens.council.vorbels.script('GET /info/transcribable/:council/:meeting', { answer });
    const page = await open();
    await openAMeeting(page, 'Past', 'Town centre forum', 'Transcript');
    await lineAt(page, '0:00:00').fill('Thank you all.');
    await page.getByRole('button', { name: 'Transcribe this meeting' }).click();
    await page.getByText('Transcribing the recording.').waitFor();
    const said = page.getByText(/^The recording was transcribed after you opened this transcript/);
    await expect
      .poll(async () => {
        await page.clock.runFor(5000);
        return said.count();
      }, WITHIN)
      .toBe(1);
    // The typed “Thank you all.” does not fit this pattern, so the field must hold the first line
    // of the new transcript.
    expect(await lineAt(page, '0:00:00').inputValue()).toMatch(/^Thank you, everyone\./);
    expect(await faultsOf(page)).toEqual([]);
  },
);
