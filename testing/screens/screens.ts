/**
 * The screens as they are built, in a real browser, with the practice council behind them:
 *
 *     const screens = await startScreens();
 *     const page = await screens.open({ signedInAs: 1 });           // a Playwright page
 *     await page.getByRole('button', { name: 'Sign out' }).click();
 *     expect(await screens.faultsOf(page)).toEqual([]);             // axe's findings, the console's lines
 *     await screens.close();
 *
 * `desktop` plays the computer's bridge, with this device's capture in any state; without it the page
 * is a browser's.
 */
import { randomBytes } from 'node:crypto';
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { createRequire } from 'node:module';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type Browser, type BrowserContext, type Page, chromium } from 'playwright-core';
import { build } from 'vite';
import { copyForTheCouncil } from '../../practice/council/builtCopy.ts';
import { COUNCIL } from '../../practice/council/example.ts';
import { type PracticeCouncil, startPracticeCouncil } from '../../practice/council/council.ts';
import { type CaptureStatus, NOT_CAPTURING } from '../../protocol/captureProtocol.ts';
import type { Recording } from '../../protocol/finishProtocol.ts';
import { serveTheScreens } from './screensServer.ts';
import { playTheDesktop } from './standInDesktop.ts';
import { answerTheTeamsLibrary, putTeamsAround, type TeamsAround } from './standInTeams.ts';

export type ScreensOptions = {
  /** The id of one of the council's people. Nobody is signed in without it. */
  signedInAs?: number;
  width?: number;
  height?: number;
  /** On a computer, whose capture says this. */
  desktop?: {
    platform?: 'mac' | 'windows';
    status?: Partial<CaptureStatus>;
    recordings?: readonly Recording[];
  };
  /** In Microsoft Teams. The address says so too. */
  teams?: TeamsAround;
  /** The page's address, from its path on. */
  at?: string;
  userAgent?: string;
  /** Nothing moves, as for people who want it so. */
  isStill?: boolean;
  /** Another tab of this page's browser. */
  besides?: Page;
};

export type Screens = {
  readonly council: PracticeCouncil;
  readonly address: string;
  open(options?: ScreensOptions): Promise<Page>;
  /** What axe finds serious, and what the console was told, each in a line. */
  faultsOf(page: Page): Promise<string[]>;
  close(): Promise<void>;
};

const PROJECT = join(import.meta.dirname, '..', '..');
const CHROMIUM = process.env.ONDRAVAL_CHROMIUM ?? '/usr/bin/chromium-headless-shell';
/** The browser's own, that it plays. Whoever uses them is allowed to. */
const MICROPHONES = ['--use-fake-device-for-media-stream', '--use-fake-ui-for-media-stream'];
const REACTS_ADVERTISEMENT = 'Download the React DevTools';
const AXE = createRequire(import.meta.url).resolve('axe-core/axe.min.js');

export type ScreensBuild = {
  /** What the browser's microphones hear, again and again: a WAV file. By default a beep every second. */
  hears?: string;
  /** The folder of another page than the application's own: one with a part of it alone. */
  page?: string;
  /** With React's own warnings, and every effect run twice. */
  forDevelopment?: boolean;
  /** One that nobody else uses meanwhile: several councils' pages would draw too seldom to be clicked. */
  browser?: Browser;
};

export function launchABrowser(hears?: string): Promise<Browser> {
  return chromium.launch({
    executablePath: CHROMIUM,
    args: [
      ...MICROPHONES,
      ...(hears === undefined ? [] : [`--use-file-for-fake-audio-capture=${hears}`]),
    ],
  });
}

export async function startScreens({
  page = join(PROJECT, 'src'),
  forDevelopment = false,
  hears,
  browser: lent,
}: ScreensBuild = {}): Promise<Screens> {
  const folder = mkdtempSync(join(tmpdir(), 'ondraval-screens-'));
  const council = await startPracticeCouncil({ folder });
  const mode = forDevelopment ? 'development' : 'production';
  const built = builds.get(page + mode) ?? buildTheScreens(page, mode);
  builds.set(page + mode, built);
  copyForTheCouncil(await built, join(folder, 'screens'), council.settings);
  const server = await serveTheScreens(join(folder, 'screens'), council.settings);
  const browser = lent ?? (await launchABrowser(hears));
  const said = new WeakMap<Page, string[]>();

  function signIn(id: number): string {
    const token = randomBytes(12).toString('base64url');
    council.store.signedIn.set(token, { id, council: COUNCIL });
    return token;
  }

  async function contextFor(options: ScreensOptions): Promise<BrowserContext> {
    const { signedInAs, width = 1280, height = 800, desktop } = options;
    const context = await browser.newContext({
      viewport: { width, height },
      locale: 'en-GB',
      timezoneId: 'Europe/London',
      ignoreHTTPSErrors: true,
      reducedMotion: options.isStill ? 'reduce' : 'no-preference',
      ...(options.userAgent !== undefined && { userAgent: options.userAgent }),
    });
    const token = signedInAs === undefined ? null : signIn(signedInAs);
    if (desktop) {
      await context.addInitScript(playTheDesktop, {
        vorbelsUrl: council.settings.vorbelsUrl ?? '',
        token,
        platform: desktop.platform ?? 'windows',
        idle: NOT_CAPTURING,
        status: desktop.status ?? {},
        recordings: desktop.recordings ?? [],
      });
    } else if (token !== null) {
      const { origin } = new URL(server.address);
      const localStorage = [{ name: 'session-token', value: token }];
      await context.setStorageState({ cookies: [], origins: [{ origin, localStorage }] });
    }
    await answerTheTeamsLibrary(context);
    if (options.teams) {
      await putTeamsAround(context, options.teams, council.store.microsoftTokens);
    }
    return context;
  }

  return {
    council,
    address: server.address,
    async open(options = {}) {
      const context = options.besides?.context() ?? (await contextFor(options));
      const page = await context.newPage();
      const lines: string[] = [];
      said.set(page, lines);
      page.on('console', (line) => {
        const text = `${line.type()}: ${line.text()}`;
        if (!text.includes(REACTS_ADVERTISEMENT)) lines.push(text);
      });
      page.on('pageerror', (error) => lines.push(`failed: ${error.message}`));
      await page.goto(server.address + (options.at ?? (options.teams ? '/?view=teams' : '/')));
      return page;
    },
    async faultsOf(page) {
      // The page's policy would not let a script in from outside.
      await page.evaluate(readFileSync(AXE, 'utf8'));
      const found = await page.evaluate<string[]>(AXE_FINDINGS);
      return [...found, ...(said.get(page) ?? [])];
    },
    async close() {
      if (lent) await Promise.all(lent.contexts().map((context) => context.close()));
      else await browser.close();
      await Promise.all([server.close(), council.close()]);
      rmSync(folder, { recursive: true, force: true });
    },
  };
}

/**
 * Small findings count too: none is allowed to stay. What the controls have read out is drawn nowhere,
 * and can outlast what it names.
 */
const AXE_FINDINGS = `axe.run({ exclude: ['[data-live-announcer]'] }, { resultTypes: ['violations'] }).then(({ violations }) =>
  violations.flatMap(({ impact, help, nodes }) =>
    nodes.map(({ target }) => 'axe, ' + impact + ': ' + help + ' at ' + target.join(' '))))`;

/** One build serves every council of the process: only the addresses differ. */
const builds = new Map<string, Promise<string>>();

async function buildTheScreens(root: string, mode: string): Promise<string> {
  const outDir = mkdtempSync(join(tmpdir(), 'ondraval-built-'));
  process.once('exit', () => rmSync(outDir, { recursive: true, force: true }));
  const { ONDRAVAL_SETTINGS, NODE_ENV } = process.env;
  process.env.ONDRAVAL_SETTINGS = join(PROJECT, 'practice', 'council', 'settings.json');
  // React is built by this one, and a test's runner has another.
  process.env.NODE_ENV = mode;
  try {
    await build({
      configFile: join(PROJECT, 'vite.screens.config.ts'),
      root,
      mode,
      logLevel: 'error',
      build: { outDir },
    });
  } finally {
    restore({ ONDRAVAL_SETTINGS, NODE_ENV });
  }
  return outDir;
}

function restore(environment: Record<string, string | undefined>): void {
  for (const [name, value] of Object.entries(environment)) {
    if (value === undefined) delete process.env[name];
    else process.env[name] = value;
  }
}
