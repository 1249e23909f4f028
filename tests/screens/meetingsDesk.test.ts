/** The meetings desk in a real browser, with vorbels and the archive behind it. */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest';
import { COUNCIL, FORUM } from '../../practice/council/example.ts';
import { councilIn, type Meeting } from '../../practice/council/store.ts';
import { openAMeeting } from '../../testing/screens/openAMeeting.ts';
import { type Screens, startScreens } from '../../testing/screens/screens.ts';

const ONE_DAY_MILLISECONDS = 86_400_000;

let screens: Screens;
beforeAll(async () => void (screens = await startScreens()));
afterAll(() => screens.close());

test('a meeting is made though the answer is lost, changed, published, tagged while it plays, and deleted', async () => {
  const { store, vorbels } = screens.council;
  const { meetings, recordings } = councilIn(store, COUNCIL);
  const page = await screens.open({ signedInAs: 1 });
  const { press, fill, shows, openTheMeeting } = onThe(page);
  await press('Meetings');
  await page.getByRole('tab', { name: /^Upcoming/ }).waitFor();
  const listed = meetings.size;

  await press('New meeting');
  await fill('Title', 'Harbour forum');
  await press('Add an item');
  await page.keyboard.type('Welcome');
  await page.keyboard.press('Enter');
  await page.keyboard.type('The new quay');
  await page.keyboard.press('Enter');
  vorbels.script('POST /event/create', { delivery: { cutAfterBodyBytes: 5 } });
  await press('Make the meeting');
  await shows('Harbour forum');
  expect(meetings.size).toBe(listed + 1);
  const [id = 0, meeting] = [...meetings].at(-1) ?? [];

  await press('Edit details');
  await fill('Title', 'Harbour and quay forum');
  await press('Move item 2 up');
  expect(await page.evaluate('document.activeElement.ariaLabel')).toBe('Move item 1 down');
  await press('Save');
  await shows('Harbour and quay forum');
  expect(meeting?.agenda).toMatchObject([{ title: 'The new quay' }, { title: 'Welcome' }]);

  const recording = recordings.get(FORUM);
  if (recording) recordings.set(id, recording);
  await openTheMeeting('Harbour and quay forum', 'Not published (1)');
  await page.getByRole('tab', { name: 'Publishing' }).click();
  vorbels.script('POST /event/publish', {
    delivery: { head: { afterMilliseconds: 300 }, cutAfterBodyBytes: 5 },
  });
  await press('Publish');
  // Pressed twice in a hurry: the second press must not leave the lists too.
  await page.getByRole('button', { name: 'Back' }).dblclick();
  await page.getByRole('tab', { name: 'Published (1)', exact: true }).click();
  expect(meeting?.published).toBe(true);
  await page.getByRole('button', { name: 'Harbour and quay forum' }).click();

  await page.getByRole('tab', { name: 'Agenda (2)' }).click();
  await setTheStart(page, 1, '0:10:00');
  await page.getByLabel('Play from here, The new quay').click();
  const position = () =>
    page.locator('audio').evaluate((audio: { currentTime: number }) => audio.currentTime);
  await expect.poll(position).toBeGreaterThan(600);
  await setTheStart(page, 2, '0:12:30');
  await page.getByText('Starts at 0:12:30').waitFor();
  const then = await position();
  await expect.poll(position).toBeGreaterThan(then);
  expect(then).toBeGreaterThan(600);
  expect(meeting?.agenda).toMatchObject([{ offset: 600 }, { offset: 750 }]);

  recordings.delete(id);
  await openTheMeeting('Harbour and quay forum', 'Published (1)');
  await press('Delete this meeting');
  vorbels.script('POST /event/delete', { delivery: { cutAfterBodyBytes: 5 } });
  await press('Delete the meeting');
  await shows('Meetings');
  expect(meetings.has(id)).toBe(false);
  expect(await page.getByRole('button', { name: /Harbour/ }).count()).toBe(0);
});

test('of two who change a long agenda, the second reads what changed, and can still save', async () => {
  const { meetings } = councilIn(screens.council.store, COUNCIL);
  const forum = meetings.get(FORUM);
  const [item] = forum?.agenda ?? [];
  if (!forum || !item) throw new Error('no agenda');
  const agenda = Array.from({ length: 60 }, (_, at) => ({
    ...item,
    id: at,
    title: `Motion ${at}`,
  }));
  const meeting = { ...forum, title: 'Flood wardens', agenda };
  meetings.set(1, meeting);
  const page = await screens.open({ signedInAs: 1, width: 1200, height: 760 });
  const { press, fill, shows } = onThe(page);
  await openAMeeting(page, 'Past', 'Flood wardens');
  await press('Edit details');
  await fill('Venue', 'Library');
  await fill('Item 1', 'Apologies');
  await page.keyboard.press('Enter');
  await page.keyboard.type(' as amended');

  meeting.venue = 'Guildhall '.repeat(1000);
  agenda.pop();
  await press('Save');
  await page.getByText('The agenda no longer has “Motion 59”.').waitFor();
  const save = await page.getByRole('button', { name: 'Save', exact: true }).boundingBox();
  expect(save?.y).toBeLessThan(760);
  expect(agenda[0]?.title).toBe('Motion 0');
  await press('Save');
  await shows('Flood wardens');
  const [first, second] = agenda.map(({ title }) => title);
  expect([first, second]).toEqual(['Apologies', 'Motion 1 as amended']);
  expect([agenda.length, meeting.venue]).toEqual([60, 'Library']);
});

test('what is typed stays while another tab shows, and is left only after a question', async () => {
  const page = await screens.open({ signedInAs: 1 });
  const { press, shows } = onThe(page);
  const open = (tab: string) => page.getByRole('tab', { name: tab, exact: true }).click();
  await press('Meetings');
  await open('With a transcript');
  await page.getByRole('button', { name: 'Town centre forum' }).click();
  const line = page.getByRole('textbox', { name: /said at 0:00:00$/ });
  await line.fill('Thank you all.');
  await open('Publishing');
  await open('Transcript');
  expect(await line.inputValue()).toBe('Thank you all.');

  await press('Edit details');
  await press('Stay here');
  await press('Back');
  await press('Go back without saving');
  await shows('Meetings');
  const tab = page.getByRole('tab', { name: 'With a transcript' });
  expect(await tab.getAttribute('aria-selected')).toBe('true');
});

test('a start that was saved is shown though the agenda cannot be read again', async () => {
  const { vorbels } = screens.council;
  const page = await screens.open({ signedInAs: 1 });
  await openAMeeting(page, 'Past', 'Town centre forum');
  const agenda = 'GET /info/chapters/:council/:meeting';
  onTestFinished(() => vorbels.script(agenda, null));
  await page.route('**/chapter/tag', (route) => {
    vorbels.script(agenda, { answer: { status: 503 } });
    return route.continue();
  });
  await setTheStart(page, 1, '0:00:42');
  await page.getByRole('button', { name: 'Try again' }).waitFor();
  expect(await page.getByText('Starts at 0:00:42').count()).toBe(1);
});

test('a start that is typed is left only after a question, and not saved unasked for another version of the recording', async () => {
  const page = await screens.open({ signedInAs: 1 });
  await openAMeeting(page, 'Past', 'Town centre forum');
  await page.locator('audio').waitFor();
  await page.getByRole('button', { name: 'the start of item 6,' }).click();
  await page.getByLabel('Start of item 6').fill('1:10:00');
  await onThe(page).press('Back');
  await onThe(page).press('Stay here');
  await page.getByRole('button', { name: 'the start of item 5,' }).click();
  await page.getByLabel('Start of item 5').waitFor();
  await page.getByLabel('Start of item 6').focus();
  await page.route('**/editing/versions/**', async (route) => {
    const response = await route.fetch();
    const json = (await response.json()) as { current: { assetId: number } };
    json.current.assetId += 1;
    await route.fulfill({ response, json });
  });
  await page.keyboard.press('Enter');
  await page.getByText(/^Another version of the recording is in use now/).waitFor();
  expect(await page.getByText('Starts at 1:10:00').count()).toBe(0);
  await page.keyboard.press('Enter');
  await page.getByText('Starts at 1:10:00').waitFor();
});

test('starts that are typed outlast the save of a colleague, for which vorbels makes all items again', async () => {
  const agenda = councilIn(screens.council.store, COUNCIL).meetings.get(FORUM)?.agenda ?? [];
  const page = await screens.open({ signedInAs: 1 });
  await openAMeeting(page, 'Past', 'Town centre forum');
  for (const item of [3, 4]) {
    await page.getByRole('button', { name: `the start of item ${item},` }).click();
    await page.getByLabel(`Start of item ${item}`).fill(`0:30:0${item}`);
  }
  for (const item of agenda) item.id += 1_000_000;
  for (const item of [3, 4]) {
    await page.getByLabel(`Start of item ${item}`).focus();
    await page.keyboard.press('Enter');
    await page.getByText(`Starts at 0:30:0${item}`).waitFor();
  }
  expect(agenda.slice(2, 4)).toMatchObject([{ offset: 1803 }, { offset: 1804 }]);
});

test.each([
  [
    'is scrolled',
    async (page: Page) => {
      await page.locator('.meeting-row').first().hover();
      await page.mouse.wheel(0, 10_000);
    },
  ],
  ['is printed', (page: Page) => page.pdf()],
])('the rest of a long list of meetings is drawn once it %s', async (_how, reach) => {
  const page = await screens.open({ signedInAs: 1 });
  await onThe(page).press('Meetings');
  const past = page.getByRole('tab', { name: /^Past/ });
  await past.click();
  const listed = Number(/\d+/.exec(await past.innerText()));
  const rows = page.locator('.meeting-row');
  expect(await rows.count()).toBeLessThan(listed);
  await reach(page);
  await expect.poll(() => rows.count()).toBe(listed);
});

test.each([
  ['a computer', { width: 1200, height: 760 }],
  ['a phone', { width: 390, height: 844 }],
])('on %s, a list is as it was left when somebody comes back from a meeting', async (_in, size) => {
  const page = await screens.open({ signedInAs: 1, ...size });
  const { press } = onThe(page);
  await press('Meetings');
  await page.getByRole('tab', { name: /^Past/ }).click();
  await page.getByLabel('Search meetings by name').fill('o');
  const rows = page.locator('.meeting-row');
  await rows.first().hover();
  await page.mouse.wheel(0, 10_000);
  await expect.poll(() => rows.count()).toBeGreaterThan(20);
  const name = await rows.nth(20).getByRole('button').getAttribute('aria-label');
  const row = page.getByRole('button', { name: name ?? '', exact: true });
  await row.scrollIntoViewIfNeeded();
  const place = await row.boundingBox();
  await row.click();
  const answers = Promise.withResolvers<void>();
  await page.route('**/info/event/all/*', async (route) => {
    await answers.promise;
    await route.continue();
  });
  await press('Back');
  await expect.poll(() => row.boundingBox()).toEqual(place);

  // The list is read again, and a colleague's new meeting comes in above.
  const { meetings } = councilIn(screens.council.store, COUNCIL);
  const forum = meetings.get(FORUM) as Meeting;
  onTestFinished(() => void meetings.delete(2));
  meetings.set(2, { ...forum, date: new Date(Date.now() - ONE_DAY_MILLISECONDS).toISOString() });
  const listed = await rows.count();
  answers.resolve();
  await expect.poll(() => rows.count()).toBe(listed + 1);
  await expect.poll(() => row.boundingBox()).toEqual(place);
  expect(await row.evaluate((button) => button.matches(':focus'))).toBe(true);
});

test.each([
  ['sound only', 'Town centre forum', '.waveform'],
  ['a picture', 'Planning Committee', 'video'],
])('the page of a meeting with %s stands still as it loads', async (_kind, title, comesLast) => {
  const page = await screens.open({ signedInAs: 1 });
  await onThe(page).press('Meetings');
  await page.getByRole('tab', { name: /^Past/ }).click();
  const answers = Promise.withResolvers<void>();
  await page.route('**', async (route) => {
    await answers.promise;
    await route.continue();
  });
  await page
    .getByRole('button', { name: new RegExp(`^${title}, `) })
    .first()
    .click();
  const tab = page.getByRole('tab', { name: 'Summary' });
  const place = await tab.boundingBox();
  answers.resolve();
  await page.locator(comesLast).waitFor();
  expect(await tab.boundingBox()).toEqual(place);
});

test('a list that is not read again claims no change where none is known', async () => {
  const { vorbels } = screens.council;
  const page = await screens.open({ signedInAs: 1 });
  const { press, fill } = onThe(page);
  await press('Meetings');
  await press('New meeting');
  await fill('Title', 'Harbour forum');
  for (const route of ['POST /event/create', 'GET /info/event/all/:council'] as const) {
    vorbels.script(route, { answer: { status: 503 } });
  }
  await press('Make the meeting');
  await press('Back to the list');
  await page.getByText(/^The list of meetings could not be read again\./).waitFor();
});

async function setTheStart(page: Page, item: number, start: string): Promise<void> {
  const itsButton = `the start of item ${item},`;
  await page.getByRole('button', { name: itsButton }).click();
  await page.getByLabel(`Start of item ${item}`).fill(start);
  await page.keyboard.press('Enter');
  // The focus comes back to the button, once the new agenda is there.
  const focused = () => page.evaluate<string>('document.activeElement.textContent');
  await expect.poll(focused).toContain(itsButton);
}

function onThe(page: Page) {
  const press = (name: string) => page.getByRole('button', { name, exact: true }).click();
  const fill = (name: string, text: string) => page.getByLabel(name, { exact: true }).fill(text);
  return {
    press,
    fill,
    shows: (title: string) =>
      page.getByRole('heading', { name: title, exact: true, level: 1 }).waitFor(),
    /** Goes back to the lists, which are read anew, and opens the meeting. */
    async openTheMeeting(title: string, listed: string) {
      await press('Back');
      await page.getByLabel('Search meetings by name').fill(title);
      await page.getByRole('tab', { name: listed }).click();
      await page.getByRole('button', { name: title }).click();
    },
  };
}
