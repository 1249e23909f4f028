/** Opens the recording editor in a real browser, under the desktop's policy, for a practice council. */
import { readFileSync } from 'node:fs';
import { extname, join } from 'node:path';
import react from '@vitejs/plugin-react';
import { chromium } from 'playwright-core';
import { build, type Rolldown } from 'vite';
import { onTestFinished, vi } from 'vitest';
import { startPracticeCouncil, type PracticeCouncil } from '../../../practice/council/council.ts';
import { ADMIN, COUNCIL } from '../../../practice/council/example.ts';
import {
  startScriptedServer,
  type Answer,
  type Route,
} from '../../../practice/http/scriptedServer.ts';
import { temporaryFolder } from '../../../testing/temporaryFolder.ts';

/**
 * Three folders up from here, beside tests.
 */
const SCREENS = join(import.meta.dirname, '..', '..', '..', 'src');

export async function openTheEditor(
  meetingId: number,
  prepare: (council: PracticeCouncil) => void = () => {},
) {
  const council = await startPracticeCouncil({ folder: temporaryFolder() });
  // vitest runs these closings in reverse order, so the browser goes first, then the page's
  // server, then the council.
  onTestFinished(() => council.close());
  prepare(council);
  const { store, settings } = council;
  const person = store.councils.get(COUNCIL)?.people.find(({ email }) => email === ADMIN.email);
  // The same token is put into the browser's storage below, so the page starts signed in without a
  // sign-in screen.
  store.signedIn.set('the-token', { id: person?.id ?? 0, council: COUNCIL });

  // Has to come before the next line. That import is dynamic because a static one would be
  // evaluated before this function could set the global.
  vi.stubGlobal('BUILT_IN_SETTINGS', settings);
  const { contentSecurityPolicy } = await import('../../../shell/desktop/window/appProtocol.ts');
  const policy = contentSecurityPolicy(settings.vorbelsUrl ?? '');
  const server = await startScriptedServer({ routes: await buildThePage(settings, policy) });
  onTestFinished(() => server.close());

  const browser = await chromium.launch({
    executablePath: '/usr/bin/chromium',
    args: [...council.browserArguments],
  });
  onTestFinished(() => browser.close());
  const page = await browser.newPage();
  // Handed out while still being filled, so a test should look at it at its end.
  const problems: string[] = [];
  page.on('pageerror', ({ message }) => problems.push(message));
  page.on('console', (said) => {
    // A server that refuses is told of there too.
    const isOfAnAnswer = said.text().startsWith('Failed to load resource');
    if (said.type() === 'error' && !isOfAnAnswer) problems.push(said.text());
  });
  // Runs before the page's own scripts at each load, so the token is there when they first look
  // for it. The clock too is installed before the page is opened.
  await page.addInitScript(() => localStorage.setItem('session-token', 'the-token'));
  await page.clock.install();
  await page.goto(`${server.address}/index.html?council=${COUNCIL}&meeting=${meetingId}`);
  return { council, page, problems };
}

/**
 * Builds in memory and gives one route for each file, each with the policy in its headers. The
 * project's own Vite configuration is not read, so the plugin and the settings are passed here.
 */
async function buildThePage(
  settings: object,
  policy: string,
): Promise<Record<Route, () => Answer>> {
  const built = await build({
    configFile: false,
    root: import.meta.dirname,
    logLevel: 'warn',
    plugins: [react()],
    define: { BUILT_IN_SETTINGS: JSON.stringify(settings) },
    build: { write: false },
  });
  const { output } = built as Rolldown.RolldownOutput;
  // The build puts out only what it bundles from this folder, so the spoken sentence is added by
  // hand.
  const sentence = readFileSync(join(SCREENS, 'public', 'pause-sentence.mp3'));
  const files = [
    ...output.map((file) => ({
      name: file.fileName,
      body: file.type === 'chunk' ? file.code : file.source,
    })),
    { name: 'pause-sentence.mp3', body: sentence },
  ];
  return Object.fromEntries(
    files.map(({ name, body }) => {
      const headers = { 'content-type': typeOf(name), 'content-security-policy': policy };
      return [`GET /${name}`, () => ({ body, headers })];
    }),
  );
}

const TYPES = new Map([
  ['.js', 'text/javascript'],
  ['.css', 'text/css'],
  ['.svg', 'image/svg+xml'],
  ['.mp3', 'audio/mpeg'],
]);

/**
 * index.html gets its type from the fallback, as does any ending that is not in the map.
 */
function typeOf(name: string): string {
  return TYPES.get(extname(name)) ?? 'text/html';
}
