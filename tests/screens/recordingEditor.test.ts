/*
 * Drives the recording editor in a real browser against a practice council, from the first cut to
 * the finished version. openTheEditor starts the screens, lets a test prepare the council, and
 * opens the meeting for person 1; a further person can be let in with openFor. The tests then act
 * through the short verbs of onThe, which wraps one page and its player. Each page's clock is
 * installed only once the editor is open, and tests run it ahead where the page asks again and
 * again. Results are judged by the player's length and position as much as by the words on the
 * screen.
 */
import type { Page } from 'playwright-core';
import { expect, onTestFinished, test } from 'vitest';
import { COUNCIL, FORUM } from '../../practice/council/example.ts';
import type { PracticeCouncil } from '../../practice/council/council.ts';
import { openAMeeting } from '../../testing/screens/openAMeeting.ts';
import { startScreens } from '../../testing/screens/screens.ts';

/** A recording of four minutes with a picture, which can be cut every ten seconds. */
const WITH_A_PICTURE = 'Planning Committee';
/**
 * This recording lasts 1:37:10. Its cut from 0:45:11 to 0:47:26 keeps its exact seconds, as no
 * picture forces it to a ten-second step.
 */
const SOUND_ONLY = 'Town centre forum';

/** Real files and a real player take their time. */
const WITHIN = { timeout: 30_000 };
/** ffmpeg really makes each version and finds the pauses, which can take 45 s beside other work. */
const WHILE_THE_ARCHIVE_WORKS = { timeout: 90_000 };
/**
 * vitest would otherwise end a test after a few seconds. The single waits above are shorter than
 * this, so that a step that hangs fails by itself and is named.
 */
const TEST_TAKES_AT_MOST_MILLISECONDS = 300_000;

/**
 * The closing is registered before prepare runs, so a preparation that throws still leaves nothing
 * running. Prepare comes before the page opens, as the editor reads the council's state while it
 * loads.
 */
async function openTheEditor(
  title: string,
  prepare: (council: PracticeCouncil) => void = () => {},
) {
  const screens = await startScreens();
  onTestFinished(() => screens.close());
  prepare(screens.council);
  const page = await openFor(1);
  return { council: screens.council, page, openFor, faults };
  async function openFor(person: number): Promise<Page> {
    const opened = await screens.open({ signedInAs: person });
    await openAMeeting(opened, 'Past', title, 'Edit the recording');
    await opened.clock.install();
    return opened;
  }
  /** Leaves out the faults that this test brings about by its answers. */
  async function faults(): Promise<string[]> {
    // Looks at the page of person 1 only; a page from a later openFor is not covered.
    const found = await screens.faultsOf(page);
    return found.filter((fault) => !/^info:|Failed to load resource/.test(fault));
  }
}

/**
 * The two fields of the browser's media element that the functions run inside the page use.
 */
type Media = { currentTime: number; duration: number };

/**
 * The locator looks for the player anew at each call, so these verbs go on working when a new
 * version replaces the element.
 */
function onThe(page: Page) {
  const player = page.locator('audio, video');
  return {
    // The name has to match exactly, as "Split" would otherwise also fit "Split into two
    // meetings…" and "Split it".
    press: (name: string) => page.getByRole('button', { name, exact: true }).click(),
    fill: (name: string, text: string) =>
      page.getByRole('textbox', { name, exact: true }).fill(text),
    isSaid: (text: string | RegExp) => page.getByText(text).waitFor(WITHIN),
    /**
     * Lets the page's clock run ahead, so that the test need not wait for what is asked now and
     * then.
     */
    async isSaidInTime(text: string) {
      // Each look first moves the page's timers on by two seconds, so a question the page repeats
      // on a timer comes round at nearly every poll.
      const count = async () => {
        await page.clock.runFor(2000);
        return page.getByText(text).count();
      };
      await expect.poll(count, WHILE_THE_ARCHIVE_WORKS).toBe(1);
    },
    // The void keeps the assignment's value from being sent back out of the browser.
    goTo: (seconds: number) =>
      player.evaluate((element: Media, to) => void (element.currentTime = to), seconds),
    position: () => player.evaluate((element: Media) => element.currentTime),
    /** The player's length in whole seconds. */
    length: () => player.evaluate((element: Media) => Math.round(element.duration)),
  };
}

/** The download that is offered for the version in use. */
async function offeredForDownload(page: Page): Promise<string | null> {
  // The link is on another tab. The editor's tab is chosen again at the end, because the callers
  // go on working there.
  await page.getByRole('tab', { name: 'Publishing' }).click();
  const address = await page
    .getByRole('link', { name: 'Download the recording' })
    .getAttribute('href', WITHIN);
  await page.getByRole('tab', { name: 'Edit the recording' }).click();
  return address;
}

test(
  'a recording with a picture is cut, previewed, saved, put back and split',
  { timeout: TEST_TAKES_AT_MOST_MILLISECONDS },
  async () => {
    const { council, page, faults } = await openTheEditor(WITH_A_PICTURE);
    const { press, fill, isSaid, isSaidInTime, goTo, position, length } = onThe(page);
    await isSaid('Ends 0:04:00');
    const downloaded = await offeredForDownload(page);
    await fill('Starts at', '0:00:12');
    // The start mark alone already counts as unsaved, so leaving brings up the question; staying
    // must keep the mark.
    await press('Home');
    await press('Stay here');
    await fill('From', '0:01:00');
    await fill('To', '0:01:35');
    await press('Add');

    // A preview can be wanted while the next cut is still being typed, but a save leaves out none.
    await fill('From', '0:02:00');
    await press('Preview');
    await isSaid('Playing the preview. It stops at the end mark.');
    // The marks go back to the ten-second step before them: 0:00:12 to 0:00:10 and 0:01:35 to
    // 0:01:30. The exact list also shows that 0:01:00, which is on a step, brings no message.
    expect(await page.getByText('where the picture can be cut.').allTextContents()).toEqual([
      'Moved to 0:00:10, where the picture can be cut.',
      'Moved to 0:01:30, where the picture can be cut.',
    ]);
    expect(await position()).toBeGreaterThan(9.99);
    // Just before the cut from 60 to 90 seconds, so that playing on has to jump to its end.
    await goTo(59.8);
    await expect.poll(position, WITHIN).toBeGreaterThan(89.99);
    await press('Stop preview');
    await press('Save as a new version');
    await isSaid(/^The piece in From and To is not added yet\./);
    // Emptying the field drops the unfinished cut, which would otherwise hold up the save again.
    await fill('From', '');

    let refused = 0;
    council.vorbels.script('GET /editing/edit/:council/:edit', {
      answer() {
        // The 14th refusal takes the script away, so the next question gets the council's own
        // answer. A page that gave up earlier would never say that the version is in use.
        refused += 1;
        if (refused === 14) council.vorbels.script('GET /editing/edit/:council/:edit', null);
        return { status: 503, body: {} };
      },
    });
    await press('Save as a new version');
    await isSaid('Making the new version.');
    const tab = page.getByRole('tab', { name: 'Publishing' });
    // Taken while the version is being made and compared afterwards: the tabs must not move when
    // the new recording comes in.
    const place = await tab.boundingBox();
    await isSaidInTime('The new version is in use.');
    expect(refused).toBe(14);
    // 240 seconds less 10 at the start and 30 in the middle.
    await expect.poll(length, WITHIN).toBe(200);
    expect(await tab.boundingBox()).toEqual(place);
    expect(await offeredForDownload(page)).not.toBe(downloaded);

    await press('Earlier versions, 2');
    await press('Put this version back, Original');
    await press('Put it back');
    await isSaid('The original is back in use.');
    await expect.poll(length, WITHIN).toBe(240);

    await press('Split into two meetings…');
    await fill('Split at', '0:02:05');
    await press('Split');
    // 0:02:05 goes back to 0:02:00, so this meeting keeps 120 of the 240 seconds.
    await isSaid('This meeting will keep the recording up to 0:02:00');
    await press('Split it');
    await isSaidInTime('The second part is in Planning Committee (part 2).');
    await expect.poll(length, WITHIN).toBe(120);
    expect(await faults()).toEqual([]);
  },
);

test(
  'cuts stay while a colleague saves a version, and while their own is made',
  { timeout: TEST_TAKES_AT_MOST_MILLISECONDS },
  async () => {
    const { page, openFor } = await openTheEditor(WITH_A_PICTURE);
    const { press, fill, isSaid, isSaidInTime, length } = onThe(page);
    await isSaid('Ends 0:04:00');
    const cut = async (from: string, to: string) => {
      await fill('From', from);
      await fill('To', to);
      await press('Add');
    };
    await cut('0:01:00', '0:01:30');

    // Both pages have read the same four minutes before the colleague saves, which makes the first
    // person's cut out of date.
    const colleague = onThe(await openFor(2));
    await colleague.isSaid('Ends 0:04:00');
    await colleague.fill('Starts at', '0:00:20');
    await colleague.press('Save as a new version');
    await colleague.isSaidInTime('The new version is in use.');

    // This save is turned down. The page reads the recording again and moves the cut by the 20
    // seconds now missing at the start: 0:01:00 becomes 0:00:40, and the end 0:04:00 becomes
    // 0:03:40.
    await press('Save as a new version');
    await isSaid('The recording has changed since this page read it. Read it again.');
    await isSaid('From 0:00:40 to 0:01:10');
    await isSaid('Ends 0:03:40');
    await press('Save as a new version');
    await isSaid('Making the new version.');
    // Added while the version is being made, so it is not part of it. Once the 30 seconds before
    // it are gone, it moves from 0:02:00 to 0:01:30.
    await cut('0:02:00', '0:02:20');
    await press('Home');
    await press('Stay here');
    await isSaidInTime('The new version is in use.');
    await isSaid('From 0:01:30 to 0:01:50');
    // 220 seconds less the saved cut of 30. The later cut is still only a mark, which is why one
    // button to remove a cut is left.
    await expect.poll(length, WITHIN).toBe(190);
    expect(await page.getByRole('button', { name: /^Remove the cut/ }).count()).toBe(1);
  },
);

test(
  'a pause gives way to the spoken sentence, and a waveform that never comes is not missed',
  { timeout: TEST_TAKES_AT_MOST_MILLISECONDS },
  async () => {
    const { council, page, faults } = await openTheEditor(SOUND_ONLY, ({ store, vorbels }) => {
      // Without the stored peaks the page has to ask for a waveform, and the scripted answer says
      // "waiting" each time.
      store.files.delete(`/${COUNCIL}/${COUNCIL}_${FORUM}.peaks`);
      vorbels.script('POST /editing/waveform/:council/:meeting', {
        answer: { body: { success: 1, waveform: { state: 'waiting' } } },
      });
    });
    const { press, isSaid, goTo, position } = onThe(page);
    await isSaid('Ends 1:37:10');
    const pause = page.getByRole('checkbox', { name: 'Cut the pause from 0:45:11 to 0:47:26' });
    // The pause is offered only once it has been found in the sound, hence the long limit.
    await pause.check(WHILE_THE_ARCHIVE_WORKS);
    // Enter must not save a new version, as then nothing could be previewed.
    await pause.press('Enter');
    await press('Preview');
    await isSaid('Playing the preview. It stops at the end mark.');
    // 0.2 seconds before the pause at 0:45:11; the player then has to come out at its end,
    // 0:47:26.
    await goTo(45 * 60 + 10.8);
    await expect.poll(position, WITHIN).toBeGreaterThan(47 * 60 + 25.9);
    expect(await page.getByText('The spoken sentence could not be played here').count()).toBe(0);
    await press('Stop preview');

    const asked = () =>
      council.vorbels.asked.filter(({ path }) => path.startsWith('/editing/waveform/')).length;
    // Ten seconds of the page's time pass at each poll, so the many questions take little real
    // time.
    const askedInTime = async () => {
      await page.clock.runFor(10_000);
      return asked();
    };
    await expect.poll(askedInTime, { timeout: 60_000, interval: 10 }).toBe(90);
    // A further minute brings no question: the page has stopped asking at 90 and does not merely
    // pause.
    await page.clock.runFor(60_000);
    expect(asked()).toBe(90);
    // The missing waveform leaves neither an empty place nor an alert behind.
    expect(await page.locator('.waveform').count()).toBe(0);
    expect(await page.getByRole('alert').count()).toBe(0);
    expect(await faults()).toEqual([]);
  },
);
