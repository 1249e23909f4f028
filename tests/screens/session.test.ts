/** The sign-in and the signed-in pages in a real browser, as they are built, under the real policy. */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest';
import { ADMIN, COUNCIL, MEETING_DUE_NOW } from '../../practice/council/example.ts';
import { councilIn } from '../../practice/council/store.ts';
import { type Screens, startScreens } from '../../testing/screens/screens.ts';
import { until } from '../../testing/until.ts';

/**
 * One council and one server serve the whole file. What a test changes in them is still there for
 * the later tests unless it is put back, as is done for the broadcast's state and the terms of
 * use.
 */
let screens: Screens;
beforeAll(async () => void (screens = await startScreens()));
afterAll(() => screens.close());

/**
 * Numbers of people in the practice council, used to open a page that is signed in already.
 */
const PRIYA = 1;
const HANNAH = 3;
/** These two people accept terms of use only in the test that is about them. */
const [OWEN, RUTH] = [2, 5] as const;

test('signs in with a password, as it is typed, and out again', async () => {
  const page = await screens.open();
  // The spaces and the capital are put in to be tidied: after signing out, the field holds the
  // council's plain name.
  await signIn(page, { ...ADMIN, council: ' Ferncombe ' });
  await shows(page, 'Signed in as Priya Nair');
  // Loading again shows that the sign-in is kept by the browser and not only by the open page.
  await page.reload();
  await shows(page, 'Signed in as Priya Nair');
  expect(await screens.faultsOf(page)).toEqual([]);

  await page.getByRole('button', { name: 'Sign out' }).click();
  await shows(page, 'Sign in');
  // Signing out removes the token but keeps the council, so that the next sign-in need not name it
  // again.
  expect(await page.getByLabel('Council').inputValue()).toBe(COUNCIL);
  expect(await page.evaluate('localStorage.getItem("session-token")')).toBeNull();
});

test('what a page shows at first keeps its place while the rest is still loading', async () => {
  const page = await screens.open({ signedInAs: PRIYA });
  // Both holds stand before the page is loaded again, as a request that has already gone out would
  // not be caught.
  const meetings = await holdBack(page, '**/info/event/all/*');
  const settings = await holdBack(page, '**/SettingsScreen-*.js');
  await page.reload();
  const broadcast = page.getByRole('button', { name: 'Broadcast a meeting', exact: true });
  await page.getByText('Getting the next meeting…').waitFor();
  // Measured while the meetings are held back. Their arrival adds the button for the next meeting,
  // which must not push this one aside.
  const place = await broadcast.boundingBox();
  meetings.letGo();
  await page.getByRole('button', { name: /^Broadcast this meeting/ }).waitFor();
  expect(await broadcast.boundingBox()).toEqual(place);

  // The code is fetched ahead, which the browser's list of loaded resources shows without the page
  // being opened.
  await until("the broadcast's code, which nobody has opened", () =>
    page.evaluate(
      `performance.getEntriesByType('resource').some(({ name }) => name.includes('/BroadcastPage-'))`,
    ),
  );
  await page.getByRole('button', { name: 'Settings' }).click();
  await shows(page, 'Settings');
  await page.getByRole('button', { name: 'Back' }).waitFor();
  const subjects = page.getByRole('heading', { level: 2 });
  // The heading and Back are there although the code of the settings is held back; only the
  // subjects are still missing.
  expect(await subjects.count()).toBe(0);
  settings.letGo();
  await subjects.first().waitFor();
});

test('who signs out is told of a meeting that goes on from another system', async () => {
  const ferncombe = councilIn(screens.council.store, COUNCIL);
  // Written straight into the store, so that the council is on air without this browser having
  // started anything. It is put back afterwards, as the later tests share the council.
  Object.assign(ferncombe, { action: 'streaming', eventId: MEETING_DUE_NOW });
  onTestFinished(() => void Object.assign(ferncombe, { action: 'offline', eventId: null }));
  const page = await screens.open({ signedInAs: PRIYA });
  // The page has to be loaded again to start with this choice.
  await page.evaluate('localStorage.setItem("sound-from", "anotherSystem")');
  await page.reload();
  await page.getByRole('button', { name: 'Stop the broadcast' }).waitFor();
  await page.getByRole('button', { name: 'Home' }).click();
  await page.getByRole('button', { name: 'Sign out' }).click();
  await page.getByText('The meeting from the other system is still on air.').waitFor();
});

test('who leaves the browser asking for the microphone can sign out', async () => {
  const ferncombe = councilIn(screens.council.store, COUNCIL);
  onTestFinished(() => void Object.assign(ferncombe, { action: 'offline', eventId: null }));
  const page = await screens.open({ signedInAs: PRIYA });
  // A promise that never settles acts like a question for the microphone that nobody answers. The
  // page must not be loaded again after this, or the browser's own function would be back.
  await page.evaluate('navigator.mediaDevices.getUserMedia = () => new Promise(() => {})');
  await page.getByRole('button', { name: /^Broadcast this meeting/ }).click();
  await page.getByRole('button', { name: 'Broadcast from this browser anyway' }).click();
  await page.getByText('Getting ready to broadcast…').waitFor();
  await page.getByRole('button', { name: 'Home' }).click();
  // The sign-out must go through although the start of the broadcast is still waiting.
  await page.getByRole('button', { name: 'Sign out' }).click();
  await shows(page, 'Sign in');
});

test('joins with the code of an email, as it is copied, and accepts the terms of use', async () => {
  const page = await screens.open();
  // A message about a field must not move the button that is being pressed.
  await page.getByLabel('Email').fill('tom.ashdown');
  await page.getByRole('button', { name: 'I have a code' }).click();
  // With spaces around and inside it, as when an email breaks the line in the middle of the code.
  await page
    .getByRole('textbox', { name: 'Code from your email' })
    .fill(' an-invitation- for-tom ');
  await page.getByLabel('Choose a password').fill('harbourlight');
  // Wrong at first. Afterwards only this field is filled again, so the form has to keep the code
  // and the other password.
  await page.getByLabel('Type the password again').fill('harbour');
  await page.getByRole('button', { name: 'Join and sign in' }).click();
  await page.getByText('The two passwords are different.').waitFor();
  await page.getByLabel('Type the password again').fill('harbourlight');
  await page.getByRole('button', { name: 'Join and sign in' }).click();
  await shows(page, 'Terms of use');
  await page.getByRole('button', { name: 'Accept the terms of use' }).click();
  await shows(page, 'Signed in as Tom Ashdown');
});

test('new terms of use wait for what is typed, and for nobody else', async () => {
  const open = (person: number) => screens.open({ signedInAs: person });
  // Owen gets something unsaved and Ruth only looks on; the same change of the terms must treat
  // them differently.
  const [typing, reading] = [await open(OWEN), await open(RUTH)];
  await typing.getByRole('button', { name: 'Meetings', exact: true }).click();
  await typing.getByRole('button', { name: 'New meeting' }).click();
  const title = typing.getByLabel('Title', { exact: true });
  await title.fill('Harbour forum');
  const { store } = screens.council;
  const termsBefore = store.terms;
  onTestFinished(() => void (store.terms = termsBefore));
  // Differs from the terms that both have accepted, so the next answer about their session asks
  // for a new consent.
  store.terms = '2031-01-01';
  for (const page of [typing, reading]) {
    // The wait is set up before the event is sent, as a quick answer could otherwise pass
    // unnoticed. Awaiting it makes sure that the page has asked before its state is judged.
    const answered = page.waitForResponse(/\/auth\/session/);
    await page.evaluate("document.dispatchEvent(new Event('visibilitychange'))");
    await answered;
  }
  await shows(reading, 'Terms of use');
  // The form is still there with its text. The terms come up only after the meeting has been made.
  expect(await title.inputValue()).toBe('Harbour forum');
  await typing.getByRole('button', { name: 'Make the meeting' }).click();
  await shows(typing, 'Terms of use');
  await typing.getByRole('button', { name: 'Accept the terms of use' }).click();
  await shows(typing, 'Signed in as Owen Marsh');
  // A Map keeps the order in which entries were added, so the last one is the meeting just made.
  const meetings = [...councilIn(store, COUNCIL).meetings.values()];
  expect(meetings.at(-1)?.title).toBe('Harbour forum');
});

test('signs in with Microsoft, chooses the council, and asks it only once', async () => {
  const page = await screens.open();
  await page.getByRole('button', { name: 'Sign in with Microsoft' }).click();
  await page.waitForURL(/authorize/);
  const asked = new URL(page.url());
  // The whole list in its order, so a parameter that is added, lost or moved fails the test.
  expect([...asked.searchParams.keys()]).toEqual([
    'client_id',
    'response_type',
    'redirect_uri',
    'response_mode',
    'scope',
    'state',
    'code_challenge',
    'code_challenge_method',
    'prompt',
  ]);
  await page.getByRole('link', { name: ADMIN.email }).click();
  await page.getByRole('button', { name: 'Harrowmere District Council' }).click();
  await shows(page, 'Signed in as Priya Nair');
  // Nothing of the answer may stay in the address, and what was kept for the way back must be gone
  // from the session's storage.
  expect(page.url()).toBe(`${screens.address}/`);
  expect(await page.evaluate('sessionStorage.length')).toBe(0);
});

test('someone who comes back from Microsoft without signing in finds the sign-in screen', async () => {
  const page = await screens.open();
  await page.getByRole('button', { name: 'Sign in with Microsoft' }).click();
  await page.getByRole('link', { name: 'Cancel' }).click();
  await shows(page, 'Sign in');
  // Turning back is a choice and not a fault, so no alert is shown.
  expect(await page.getByRole('alert').count()).toBe(0);
});

test('a tab whose browser has signed in as somebody else sends nothing more as the first', async () => {
  const first = await screens.open({ signedInAs: PRIYA });
  await shows(first, 'Signed in as Priya Nair');
  // Opened beside the first, in the same browser, so that signing out and in here changes the
  // sign-in under the first tab.
  const second = await screens.open({ besides: first });
  await second.getByRole('button', { name: 'Sign out' }).click();
  await signIn(second, { ...ADMIN, email: 'hannah.doyle@ferncombe.gov.uk' });
  await shows(second, 'Signed in as Hannah Doyle');

  // Marks the end of what was asked so far; only requests after this point are searched for a
  // report.
  const before = screens.council.vorbels.asked.length;
  await first.getByRole('button', { name: 'About', exact: true }).click();
  // Pressed by key, as a tab that is not in front draws too seldom to be clicked.
  await first.getByRole('button', { name: 'Report someone' }).press('Enter');
  await first.getByLabel('Their name').fill('Somebody');
  await first.getByLabel('What is wrong').fill('Something');
  await first.getByRole('button', { name: 'Send the report' }).press('Enter');
  // Sending makes the first tab notice the other person. It changes over to her and drops the
  // report, which must go out under neither name.
  await shows(first, 'Signed in as Hannah Doyle');
  await first.getByText('This browser is now signed in as Hannah Doyle').waitFor();
  const reports = screens.council.vorbels.asked
    .slice(before)
    .filter(({ path }) => path.includes('report'));
  expect(reports).toEqual([]);
});

test('a tab whose browser has signed out elsewhere leaves nothing open for whoever comes next', async () => {
  const first = await screens.open({ signedInAs: PRIYA });
  // Leaves a page other than Home open, which must give way to the sign-in screen.
  await first.getByRole('button', { name: 'Councillors' }).click();
  const second = await screens.open({ besides: first });
  await second.getByRole('button', { name: 'Sign out' }).click();
  await shows(second, 'Sign in');
  // The event is sent by hand, as a headless browser takes every tab for visible all the time.
  await first.evaluate("document.dispatchEvent(new Event('visibilitychange'))");
  await shows(first, 'Sign in');
});

test('a server that does not answer keeps the sign-in, and is found again', async () => {
  const { vorbels } = screens.council;
  // Scripted before the page opens, so that its very first question fails. A null later takes the
  // script away and the council answers by itself again.
  vorbels.script('GET /auth/session', { answer: { status: 503 } });
  const page = await screens.open({ signedInAs: HANNAH });
  await shows(page, 'Ondraval is not available');
  vorbels.script('GET /auth/session', null);
  await page.getByRole('button', { name: 'Try again' }).click();
  await shows(page, 'Signed in as Hannah Doyle');
});

test('a server that comes back is found without a press while the device has a meeting on air', async () => {
  const { vorbels } = screens.council;
  vorbels.script('GET /auth/session', { answer: { status: 503 } });
  // Tells the page that the device is in the middle of a broadcast. That is the difference from
  // the test before: here nobody presses "Try again".
  const status = { phase: 'resuming', council: COUNCIL, meetingId: MEETING_DUE_NOW } as const;
  const page = await screens.open({ signedInAs: PRIYA, desktop: { status } });
  await shows(page, 'Ondraval is not available');
  vorbels.script('GET /auth/session', null);
  await page.getByRole('button', { name: 'Broadcast', exact: true }).waitFor();
});

test('Back leads Home from every page, whose heading then has the focus', async () => {
  const page = await screens.open({ signedInAs: PRIYA });
  await shows(page, 'Signed in as Priya Nair');
  const entries = () => page.evaluate<number>('history.length');
  // What counts is the difference from this number, as the entries before Home depend on how the
  // page was opened.
  const atHome = await entries();
  for (const name of ['Meetings', 'Statistics', 'About', 'Council']) {
    await page.getByRole('button', { name, exact: true }).click();
  }
  await shows(page, 'Ferncombe Borough Council');
  // Four pages were visited but only one entry was added, so a single Back leads Home and not to
  // the page before.
  expect(await entries()).toBe(atHome + 1);
  await page.goBack();
  await shows(page, 'Signed in as Priya Nair');

  // Pages are changed faster than the browser goes back.
  await page.evaluate(`
    for (const name of ['About', 'Home', 'Council', 'Home', 'Meetings']) {
      [...document.querySelectorAll('.page-rail__entry')]
        .find((entry) => entry.textContent === name).click();
    }`);
  await shows(page, 'Meetings');
  // Still one more than at Home: the entry left over from going back is replaced, and the quick
  // changes add none of their own.
  expect(await entries()).toBe(atHome + 1);
  await page.goBack();
  await shows(page, 'Signed in as Priya Nair');
});

test('a report to support that is not sent yet is asked about, also by the Back in the foot', async () => {
  const page = await screens.open({ signedInAs: PRIYA });
  const press = (name: string) => page.getByRole('button', { name, exact: true }).click();
  await press('About');
  await press('Report someone');
  await page.getByLabel('What is wrong').fill('A long story');
  // The Back in the foot and the Home of the rail each have to ask, and staying must keep the text
  // both times.
  await press('Back');
  await press('Stay here');
  await press('Home');
  await press('Stay here');
  expect(await page.getByLabel('What is wrong').inputValue()).toBe('A long story');
});

test('a page that holds something unsaved is left only by someone who says so', async () => {
  const page = await screens.open({ signedInAs: PRIYA });
  const press = (name: string) => page.getByRole('button', { name, exact: true }).click();
  await press('Meetings');
  await press('New meeting');
  await page.getByLabel('Title').fill('Planning committee');
  // Functions, so that each way out is taken in its turn: the page's own entry, another page, and
  // the browser's Back. After each one the title must still be in its field.
  for (const leave of [() => press('Meetings'), () => press('Council'), () => page.goBack()]) {
    await leave();
    await page.getByText('What you have changed here is not saved.').waitFor();
    await press('Stay here');
    expect(await page.getByLabel('Title').inputValue()).toBe('Planning committee');
  }
  // The wait stands before the closing, and the closing is awaited only together with the answer,
  // as the browser's question comes up in between.
  const asked = page.waitForEvent('dialog');
  const closing = page.close({ runBeforeUnload: true });
  const question = await asked;
  expect(question.type()).toBe('beforeunload');
  // Dismissing means staying, so the page is still open for the steps below.
  await Promise.all([question.dismiss(), closing]);
  await press('Council');
  await press('Leave without saving');
  await shows(page, 'Ferncombe Borough Council');
  await press('Back');
  await shows(page, 'Signed in as Priya Nair');
});

test('nobody is asked any longer about what has been saved meanwhile', async () => {
  const page = await screens.open({ signedInAs: PRIYA });
  const press = (name: string) => page.getByRole('button', { name, exact: true }).click();
  await press('Meetings');
  await press('New meeting');
  await page.getByLabel('Title').fill('Quayside forum');
  // Holds back the answer to the saving, so that Home is pressed while the title still counts as
  // unsaved.
  const answer = await holdBack(page, '**/event/create');
  await press('Make the meeting');
  await press('Home');
  const question = page.getByText('What you have changed here is not saved.');
  await question.waitFor();
  answer.letGo();
  await page.getByRole('heading', { name: 'Quayside forum' }).waitFor();
  // Nobody has answered the question; it has to go away by itself once the meeting is made.
  expect(await question.count()).toBe(0);
});

test('the focus goes into a question and back to what asked it', async () => {
  const page = await screens.open({ signedInAs: PRIYA });
  await page.getByRole('button', { name: 'About', exact: true }).click();
  // Pressed by key, which puts the focus on the button first, so there is a place to return to.
  await page.getByRole('button', { name: 'Delete my account' }).press('Enter');
  // The focus is on the whole question, whose text goes on after its first sentence, hence a
  // pattern for the beginning only.
  expect(await focused(page)).toMatch(/^Delete your account at Ferncombe Borough Council\?/);
  await page.getByRole('button', { name: 'Keep my account' }).press('Enter');
  expect(await focused(page)).toBe('Delete my account');
});

// The line runs between 110 and 111: the older one is told its version, while the newer one and
// one that cannot be read are told to open the program again.
test.each([
  ['Mozilla/5.0 (Linux; Android 11) Chrome/110.0.5481.65', 'WebView is version 110'],
  ['Mozilla/5.0 (Linux; Android 11) Chrome/111.0.5563.58', 'Close Ondraval and open it again'],
  ['Something else', 'Close Ondraval and open it again'],
])('the page for a web view that cannot show the screens, in %s', async (userAgent, said) => {
  const page = await screens.open({ at: '/cannot-start.html', userAgent });
  // Exactly one paragraph may be visible; a second one would make the list too long.
  expect(await page.locator('p:visible').allInnerTexts()).toEqual([expect.stringContaining(said)]);
});

async function signIn(
  page: Page,
  { council, email, password }: { council: string; email: string; password: string },
): Promise<void> {
  await page.getByLabel('Council', { exact: true }).fill(council);
  await page.getByLabel('Email').fill(email);
  await page.getByLabel('Password').fill(password);
  // Exact, as "Sign in with Microsoft" is on the same screen.
  await page.getByRole('button', { name: 'Sign in', exact: true }).click();
}

/** Waits until the page's heading is there and has the focus. */
async function shows(page: Page, title: string): Promise<void> {
  await until(`the screen ${title}`, async () => (await focused(page)) === title);
  // Looked at once and without waiting, so the title has to be right by the time the heading has
  // the focus.
  expect(await page.title()).toBe(`${title} · Ondraval`);
}

/**
 * With nothing focused this is the text of the whole body, which does not equal a heading, so
 * shows goes on waiting.
 */
function focused(page: Page): Promise<string> {
  return page.evaluate('document.activeElement.textContent');
}

/**
 * Stops matching requests until letGo is called. They share one promise, so those that come after
 * it pass at once. It has to be set up before the request is made.
 */
async function holdBack(page: Page, address: string): Promise<{ letGo(): void }> {
  const held = Promise.withResolvers<void>();
  await page.route(address, async (route) => {
    await held.promise;
    await route.continue();
  });
  return { letGo: () => held.resolve() };
}
