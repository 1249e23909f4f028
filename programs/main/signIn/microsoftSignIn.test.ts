/*
 * Checks first which addresses and forms count as this application's own, then runs whole sign-ins
 * over a real listener on this computer. The browser, the post to Microsoft and the window are
 * replaced by functions that note their use, and the test's own fetch plays the returning browser.
 * Time moves by hand, so an hour passes at once. A sign-in goes through listen, ask, the browser's
 * return and post, in that order.
 */
import { createServer } from 'node:net';
import { onTestFinished, expect, test } from 'vitest';
import { SETTINGS } from '../../../protocol/settings.ts';
import { createHandTimers } from '../../../testing/handTimers.ts';
import { portOf } from '../../../testing/servers/listening.ts';
import { until } from '../../../testing/until.ts';
import { isMicrosoftTokenAddress, isSwapFor, signInDetails } from './microsoftAddresses.ts';
import { listenForReturn, MESSAGE_NO_FREE_PORT } from './microsoftReturn.ts';
import {
  createMicrosoftSignIn,
  MESSAGE_NOT_OUR_SIGN_IN,
  MESSAGE_NOT_OUR_SWAP,
} from './microsoftSignIn.ts';

const LOGIN = SETTINGS.microsoftLoginUrl;
const CLIENT_ID = SETTINGS.microsoftClientId;
const SCOPE = `api://${CLIENT_ID}/access_as_user openid profile`;
const REDIRECT = 'http://localhost:4321/microsoft';
const TOKEN_ADDRESS = `${LOGIN}/organizations/oauth2/v2.0/token`;

function signInAddress(redirect = REDIRECT, tenant = 'organizations', state = 'a-state') {
  const query = new URLSearchParams({
    client_id: CLIENT_ID,
    response_type: 'code',
    redirect_uri: redirect,
    response_mode: 'query',
    scope: SCOPE,
    state,
    code_challenge: 'a-challenge',
    code_challenge_method: 'S256',
    prompt: 'select_account',
  });
  return `${LOGIN}/${tenant}/oauth2/v2.0/authorize?${query.toString()}`;
}

function swapForm(redirect = REDIRECT) {
  return new URLSearchParams({
    client_id: CLIENT_ID,
    grant_type: 'authorization_code',
    code: 'a code',
    redirect_uri: redirect,
    code_verifier: 'a-verifier',
    scope: SCOPE,
  }).toString();
}

test("only this application's own sign-in is carried to Microsoft", () => {
  const own = signInAddress();
  expect(signInDetails(own)).toEqual({ state: 'a-state', redirectAddress: REDIRECT });
  const tenantId = '12345678-1234-1234-1234-123456789abc';
  for (const tenant of [tenantId, 'council.example', 'a-b.council.example']) {
    expect(signInDetails(signInAddress(REDIRECT, tenant)), tenant).not.toBeNull();
  }
  const refusedTenants = [
    'common',
    'consumers',
    '9188040d-6c67-4c5b-b112-36a304b66dad',
    tenantId.toUpperCase(),
    '-council.example',
    'council.example.',
    '..',
  ];
  // A replacement that found nothing would leave the accepted address as it was and fail the test.
  // Some of these mean the same to a URL parser, as "/./" and the default port 443 do, and must be
  // refused all the same.
  for (const refused of [
    ...refusedTenants.map((tenant) => signInAddress(REDIRECT, tenant)),
    null,
    'nothing',
    `${own}&login_hint=someone`,
    `${own}&state=another`,
    `${own}#there`,
    own.replace('response_mode=query', 'response_mode=fragment'),
    own.replace('state=a-state', 'state='),
    own.replace('access_as_user', 'everything'),
    own.replace('/organizations/', '/./organizations/'),
    own.replace(LOGIN, `${LOGIN}:443`),
    own.replace(LOGIN, 'https://elsewhere.example'),
    own.replace('https://', 'https://someone@'),
    own.replace('authorize', 'token'),
  ]) {
    expect(signInDetails(refused), String(refused)).toBeNull();
  }
});

test('only the swap of the sign-in just answered is posted to Microsoft', () => {
  const own = swapForm();
  expect(isSwapFor(own, REDIRECT)).toBe(true);
  for (const refused of [
    null,
    own.replaceAll('+', '%20'),
    `?${own}`,
    `${own}&client_secret=x`,
    own.replace('code=a+code', 'code='),
    own.replace('authorization_code', 'refresh_token'),
    swapForm('http://localhost:1/microsoft'),
  ]) {
    expect(isSwapFor(refused, REDIRECT), String(refused)).toBe(false);
  }
  expect(isMicrosoftTokenAddress(TOKEN_ADDRESS)).toBe(true);
  expect(isMicrosoftTokenAddress(`${TOKEN_ADDRESS}?`)).toBe(false);
});

/**
 * One set of timers serves both the sign-in and its listener, so passing time moves the limits of
 * both. The cancel at the end closes a listener that a test leaves open.
 */
function aSignIn() {
  const timers = createHandTimers();
  const opened: string[] = [];
  const posted: [string, string][] = [];
  const app = { isInFront: false, hasABrowser: true };
  const signIn = createMicrosoftSignIn({
    timers,
    listen: () => listenForReturn({ timers }),
    async openInBrowser(address) {
      if (!app.hasABrowser) throw new Error('no browser');
      opened.push(address);
    },
    // Notes the request before failing, so that "no answer" tells a request that passed the checks
    // from one refused by them.
    async post(address, form) {
      posted.push([address, form]);
      throw new Error('no answer');
    },
    showWindow: () => void (app.isInFront = true),
  });
  onTestFinished(signIn.cancel);
  return { signIn, timers, opened, posted, app };
}

test('the answer with the right state is taken, shown to the person, and swapped once', async () => {
  const { signIn, opened, posted, app } = aSignIn();
  const redirect = await signIn.listen();
  await expect(signIn.post(TOKEN_ADDRESS, swapForm(redirect))).rejects.toThrow(
    MESSAGE_NOT_OUR_SWAP,
  );
  const answered = signIn.ask(signInAddress(redirect));
  await until('the browser to open', () => opened.length === 1);

  // None of these three requests may end the wait: a wrong state gets 400, another method or path
  // 404, and the right answer must still be taken after them.
  const wrong = await fetch(`${redirect}?code=x&state=wrong`);
  expect([wrong.status, await wrong.text()]).toEqual([400, expect.stringContaining('Nothing to')]);
  expect((await fetch(`${redirect}?state=a-state`, { method: 'POST' })).status).toBe(404);
  expect((await fetch(redirect.replace('/microsoft', '/favicon.ico'))).status).toBe(404);
  expect(app.isInFront).toBe(false);

  // The first of the two states is the one compared, so "a-state" matches. The query is handed on
  // as it came, with "%2F" not decoded.
  const right = await fetch(`${redirect}?code=a%2Fb&state=a-state&state=wrong`);
  expect(right.status).toBe(200);
  expect(right.headers.get('cache-control')).toBe('no-store');
  expect(await right.text()).toContain('Microsoft has answered. You can close this tab.');
  const returned = '?code=a%2Fb&state=a-state&state=wrong';
  expect(await answered).toEqual({ kind: 'returned', returned });
  expect(app.isInFront).toBe(true);
  await expect(fetch(redirect)).rejects.toThrow();

  // A refused form leaves the swap owed, so the next post still goes through. That one uses it up
  // before it is sent, and its failure doesn't give it back.
  await expect(signIn.post(TOKEN_ADDRESS, swapForm())).rejects.toThrow(MESSAGE_NOT_OUR_SWAP);
  await expect(signIn.post(TOKEN_ADDRESS, swapForm(redirect))).rejects.toThrow('no answer');
  await expect(signIn.post(TOKEN_ADDRESS, swapForm(redirect))).rejects.toThrow(
    MESSAGE_NOT_OUR_SWAP,
  );
  expect(posted).toEqual([[TOKEN_ADDRESS, swapForm(redirect)]]);
});

test('a sign-in is given up for a newer one, and runs out of time after an hour', async () => {
  const { signIn, timers, app } = aSignIn();
  const first = await signIn.listen();
  const givenUp = signIn.ask(signInAddress(first));
  const second = await signIn.listen();
  expect(await givenUp).toEqual({ kind: 'givenUp' });
  // The second listener took its port while the first still held its own, so the two addresses
  // differ and the old one no longer matches.
  await expect(signIn.ask(signInAddress(first))).rejects.toThrow(MESSAGE_NOT_OUR_SIGN_IN);

  timers.pass(1000);
  const outOfTime = signIn.ask(signInAddress(second));
  // The limit set by listen comes at 1,000 + 3,599,000 = 3,600,000 milliseconds, a second before
  // the one that ask set. It closes the listener, so the wait ends as closed, and the answer is
  // timedOut because the sign-in remembers whose time was up.
  timers.pass(3_599_000);
  expect(await outOfTime).toEqual({ kind: 'timedOut' });

  app.hasABrowser = false;
  const third = await signIn.listen();
  await expect(signIn.ask(signInAddress(third))).rejects.toThrow('no browser');
  await expect(signIn.ask(signInAddress(third))).rejects.toThrow(MESSAGE_NOT_OUR_SIGN_IN);
});

test('a port that another program holds at either loopback host is not used', async () => {
  const taken = await portOf(createServer());
  // Linux lets one program have 127.0.0.1 and another 127.0.0.2, as it does the two kinds of address.
  const listener = await listenForReturn({ hosts: ['127.0.0.2', '127.0.0.1'], firstPort: taken });
  expect(new URL(listener.address).port).not.toBe(String(taken));
  listener.close();

  const withoutTheOther = await listenForReturn({ hosts: ['127.0.0.1', '192.0.2.1'] });
  expect((await fetch(withoutTheOther.address.replace('localhost', '127.0.0.1'))).status).toBe(400);
  withoutTheOther.close();

  // The second server finds the port held by the first at each of the five tries.
  const twice = listenForReturn({ hosts: ['127.0.0.1', '127.0.0.1'] });
  await expect(twice).rejects.toThrow(MESSAGE_NO_FREE_PORT);
});
