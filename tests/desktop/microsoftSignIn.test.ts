import { expect, onTestFinished, test } from 'vitest';
import { MICROSOFT_ACCOUNT } from '../../practice/council/example.ts';
import { startOndravalInACouncil } from '../../testing/application/ondravalInACouncil.ts';
import { until } from '../../testing/until.ts';

test('a person signs in with Microsoft in a real browser, after an answer that is not theirs', async () => {
  const ondraval = await startOndravalInACouncil();
  onTestFinished(ondraval.end);
  const screens = await ondraval.page();
  await screens.getByRole('button', { name: 'Sign in with Microsoft' }).click();
  await until('the browser', async () => (await ondraval.pagesInTheBrowser()).length > 0);
  const [browser] = await ondraval.pagesInTheBrowser();
  if (!browser) throw new Error('No browser was opened');

  const redirect = new URL(browser.url()).searchParams.get('redirect_uri') ?? '';
  const strangers = await fetch(`${redirect}?code=stolen&state=another`);
  expect(strangers.status).toBe(400);
  expect(await strangers.text()).toContain('Ondraval is not waiting for this sign-in.');

  await browser.getByRole('link', { name: MICROSOFT_ACCOUNT }).click();
  await browser.getByText('Microsoft has answered. You can close this tab.').waitFor();
  await screens.getByRole('button', { name: 'Ferncombe Borough Council' }).click();
  await screens.getByRole('button', { name: 'Sign out' }).waitFor();
  const token = await ondraval.ask((desktop) => desktop.readSessionToken());
  expect(ondraval.council.store.signedIn.get(token ?? '')?.council).toBe('ferncombe');
});
