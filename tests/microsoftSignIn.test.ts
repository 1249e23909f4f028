import { createHash } from 'node:crypto';
import { chromium } from 'playwright-core';
import { expect, onTestFinished, test, vi } from 'vitest';
import { startPracticeMicrosoft } from '../practice/microsoft/microsoft.ts';
import { DESKTOP_CHANNELS } from '../protocol/bridge.ts';
import type { RequestSender } from '../shell/desktop/runtime/desktopRuntime.ts';

const CLIENT_ID = '00000000-0000-0000-0000-000000000000';
const SCOPE = `api://${CLIENT_ID}/access_as_user openid profile`;
const SENDER: RequestSender = { address: null, push() {} };

test('a person signs in with Microsoft in a real browser, after an answer that is not theirs', async () => {
  const tokens = new Map<string, string>();
  const microsoft = await startPracticeMicrosoft({ accounts: ['ada@council.example'], tokens });
  onTestFinished(microsoft.close);
  const browser = await chromium.launch({ executablePath: '/usr/bin/chromium' });
  onTestFinished(() => browser.close());
  const page = await browser.newPage();

  // As a build for practice has it.
  vi.stubGlobal('BUILT_IN_SETTINGS', { microsoftLoginUrl: microsoft.address });
  const { answerMicrosoftRequests } = await import('../shell/desktop/signIn/microsoftRequests.ts');
  const answers = new Map<string, (sender: RequestSender, ...given: unknown[]) => unknown>();
  const showWindow = vi.fn();
  answerMicrosoftRequests({
    answer: (channel, answer) => void answers.set(channel, answer),
    runtime: {
      computer: { platform: 'linux' } as never,
      fetch: (address, request) => fetch(address, request),
      async openInTheBrowser(address) {
        await page.goto(address);
      },
    },
    showWindow,
    appWindow: () => null,
  });
  const ask = (name: keyof typeof DESKTOP_CHANNELS, ...given: unknown[]) =>
    Promise.resolve(answers.get(DESKTOP_CHANNELS[name])?.(SENDER, ...given));

  const redirect = String(await ask('listenForMicrosoft'));
  const verifier = 'a-verifier-that-nobody-else-has';
  const query = new URLSearchParams({
    client_id: CLIENT_ID,
    response_type: 'code',
    redirect_uri: redirect,
    response_mode: 'query',
    scope: SCOPE,
    state: 'the-state',
    code_challenge: createHash('sha256').update(verifier).digest('base64url'),
    code_challenge_method: 'S256',
    prompt: 'select_account',
  });
  const authority = `${microsoft.address}/organizations/oauth2/v2.0`;
  const answered = ask('askMicrosoft', `${authority}/authorize?${query.toString()}`);
  await page.getByText('ada@council.example').waitFor();

  const another = await browser.newPage();
  await another.goto(`${redirect}?code=stolen&state=another`);
  expect(await another.getByRole('heading').textContent()).toBe('Nothing to do here');
  expect(showWindow).not.toHaveBeenCalled();

  await page.getByText('ada@council.example').click();
  await page.getByText('Microsoft has answered. You can close this tab.').waitFor();
  const { returned } = (await answered) as { returned: string };
  expect(showWindow).toHaveBeenCalledOnce();

  const form = new URLSearchParams({
    client_id: CLIENT_ID,
    grant_type: 'authorization_code',
    code: new URLSearchParams(returned).get('code') ?? '',
    redirect_uri: redirect,
    code_verifier: verifier,
    scope: SCOPE,
  });
  const swapped = await ask('postToMicrosoft', `${authority}/token`, form.toString());
  const { status, body } = swapped as { status: number; body: string };
  expect(status).toBe(200);
  expect(tokens.get(JSON.parse(body).access_token)).toBe('ada@council.example');
});
