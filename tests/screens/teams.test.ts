/** The tab in Microsoft Teams, through Microsoft's own library, from being added to the recording. */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { COUNCIL, MEETING_DUE_NOW, MEMBER } from '../../practice/council/example.ts';
import { councilIn } from '../../practice/council/store.ts';
import { type Screens, startScreens } from '../../testing/screens/screens.ts';
import { askedOfTeams, tellTeams } from '../../testing/screens/standInTeams.ts';
import { until } from '../../testing/until.ts';

let screens: Screens;
// Every effect is run twice, and still nothing is done twice.
beforeAll(async () => void (screens = await startScreens({ forDevelopment: true })));
afterAll(() => screens.close());

/**
 * The broadcast test expects Teams to be handed this id as `subPageId`, and the last test opens
 * the application with it, so both ends of the handover are held to one value.
 */
const PUBLISHING = `meeting-${MEETING_DUE_NOW}-publishing`;

test('it is added to a meeting, with the address that Teams is to open', async () => {
  const page = await screens.open({ teams: { frameContext: 'settings' } });
  await page.getByText('Ondraval is ready to add. Press Save.').waitFor();
  await tellTeams(page, 'save');
  // The answer to the save comes in its own time, so the calls are polled until the success is
  // among them, and the settings are compared only after that.
  await until('Teams has the tab', async () =>
    (await askedOfTeams(page)).some(([asked]) => asked === 'settings.save.success'),
  );
  expect(await askedOfTeams(page)).toContainEqual([
    'settings.setSettings',
    {
      contentUrl: `${screens.address}/?view=teams`,
      entityId: 'ondraval',
      suggestedDisplayName: 'Ondraval',
    },
  ]);
});

/** Resume has the place of Pause, which may be pressed twice. */
const IS_RESUME_PRESSED_AS_IT_APPEARS = `new Promise((resolve) => {
  new MutationObserver((_, observer) => {
    const resume = [...document.querySelectorAll('button')].find((one) => one.textContent === 'Resume');
    if (!resume) return;
    observer.disconnect();
    const { x, y, width, height } = resume.getBoundingClientRect();
    const hit = document.elementFromPoint(x + width / 2, y + height / 2);
    const press = new PointerEvent('pointerdown', { bubbles: true, cancelable: true });
    resolve(hit.closest('button') !== null && hit.dispatchEvent(press));
  }).observe(document.body, { childList: true, subtree: true });
})`;

test('a meeting is broadcast from Teams, paused, stopped and handed on to be published', async () => {
  const { council } = screens;
  // This is the store's own record, which changes as the broadcast does, so its `action` can be
  // compared again after later presses.
  const ferncombe = councilIn(council.store, COUNCIL);
  const page = await screens.open({ teams: { account: MEMBER.email } });
  const press = (name: string) => page.getByRole('button', { name }).click();

  await press('Broadcast this meeting: Full Council');
  await press('Show the stream key');
  await page.getByText(ferncombe.teams?.key ?? 'no key').waitFor();
  await tellTeams(page, 'theme', 'dark');
  await page.locator('html[data-teams-theme=dark]').waitFor();
  await press('Go live');
  await page.getByText('Starting. Waiting for the sound to arrive.').waitFor();
  expect(ferncombe).toMatchObject({ action: 'streaming', soundFromTeams: true });
  await page.getByRole('button', { name: 'Start this item: 1' }).click();
  await page.getByText('Now', { exact: true }).waitFor();

  // Not awaited here: the watching has to begin before Pause is pressed and ends only once Resume
  // is there, so waiting at this point would never reach the press.
  const isPressed = page.evaluate(IS_RESUME_PRESSED_AS_IT_APPEARS);
  await press('Pause');
  await page.getByText('Paused. Listeners hear silence.').waitFor();
  // False means that no button lay under the middle of Resume, or that its `pointerdown` was
  // cancelled. Either way the second half of a double press finds nothing that takes it.
  expect(await isPressed).toBe(false);
  // After a reload the page starts afresh, so it has to find out for itself that the broadcast is
  // paused before it can offer Resume.
  await page.reload();
  await press('Resume');
  await page.getByRole('button', { name: 'Pause' }).waitFor();
  expect(ferncombe.action).toBe('streaming');

  await press('Stop the broadcast');
  await press('Stop now');
  await press('Approve and publish');
  const asked = await askedOfTeams(page);
  // Taking the last call, not just any call, means that nothing more may be asked of Teams once it
  // has been told to go to the publishing page.
  expect(asked.at(-1)).toEqual([
    'pages.currentApp.navigateTo',
    { pageId: 'ondraval', subPageId: PUBLISHING },
  ]);
  // As effects are run twice here, a sign-in begun by an effect that does not guard against it
  // would show up as a second request for a token.
  expect(asked.filter(([name]) => name === 'authentication.getAuthToken')).toHaveLength(1);
  expect(ferncombe.action).toBe('offline');
  expect(await screens.faultsOf(page)).toEqual([]);
});

test('the whole application opens on that meeting, and signs in again through Teams', async () => {
  const page = await screens.open({
    teams: { account: MEMBER.email, subPageId: PUBLISHING },
    at: '/?view=teams&tab=app',
  });
  await page.getByRole('tab', { name: 'Publishing', selected: true }).waitFor();
  await page.getByRole('button', { name: 'Home', exact: true }).click();
  await page.getByRole('button', { name: 'Sign out' }).click();
  await page.getByText('You have signed out of Ondraval.').waitFor();
  await page.getByRole('button', { name: 'Sign in with Teams' }).click();
  await page.getByRole('heading', { name: 'Full Council' }).waitFor();
});
