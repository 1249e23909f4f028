/**
 * A lane is what several tests or pictures can share, one after the other, because it is costly to
 * start: a browser that has compiled the scripts, and the ports whose addresses are built into
 * them. Each gets a new council, with new servers and pages, so that nothing of one shows in the
 * next.
 */
import { copyFileSync, mkdtempSync, rmSync } from 'node:fs';
import { createRequire } from 'node:module';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type Browser, type BrowserContext, type Page, chromium } from 'playwright-core';
import { type Plugin, build } from 'vite';
import { BUILT_FOR_PRACTICE, copyForTheCouncil } from '../../practice/council/builtCopy.ts';
import {
  type PracticeCouncil,
  keepPortsForACouncil,
  startPracticeCouncil,
} from '../../practice/council/council.ts';
import { WITH_ITS_FACE } from './fonts.ts';
import { serveTheScreens } from './screensServer.ts';
import { answerTheTeamsLibrary } from './standInTeams.ts';

export type ScreensBuild = {
  /**
   * A WAV file that the browser's microphones hear again and again. By default a beep every second.
   */
  hears?: string;
  /** The folder of a page that shows a part alone, in place of the application's own. */
  page?: string;
  /** Builds the screens for development: React gives its warnings, and runs every effect twice. */
  forDevelopment?: boolean;
};

/** Serves one council at a time. */
export type Lane = {
  /** Starts a council. `address` is that of its screens. */
  startACouncil(): Promise<{ council: PracticeCouncil; address: string }>;
  /** A page in a new browser profile, which holds only what is given here. */
  emptyPage(stored: Readonly<Record<string, string>>): Promise<Page>;
  /** Ends the pages and the council. */
  clear(): Promise<void>;
  close(): Promise<void>;
};

const PROJECT = join(import.meta.dirname, '..', '..');
const CHROMIUM = process.env.ONDRAVAL_CHROMIUM ?? '/usr/bin/chromium-headless-shell';
/** The browser plays microphones itself, and every page may use them. */
const MICROPHONES = ['--use-fake-device-for-media-stream', '--use-fake-ui-for-media-stream'];
/** One page stays open at rest. New pages join its process, which has compiled the same scripts. */
const ONE_PROCESS_FOR_ALL_PAGES = '--renderer-process-limit=1';
const AXE = createRequire(import.meta.url).resolve('axe-core/axe.min.js');
/** axe is served beside the screens, whose policy lets no script in from elsewhere. */
export const AXE_SERVED_AS = '/axe.min.js';

export async function createLane({
  page: root = join(PROJECT, 'screens'),
  forDevelopment = false,
  hears,
}: ScreensBuild = {}): Promise<Lane> {
  const folder = mkdtempSync(join(tmpdir(), 'ondraval-screens-'));
  const ports = await keepPortsForACouncil();
  const browser = await launchABrowser(hears);
  const contexts: { context: BrowserContext; atRest: Page }[] = [];
  let server: Awaited<ReturnType<typeof serveTheScreens>> | null = null;
  let council: PracticeCouncil | null = null;

  async function serveTheBuildFor({ settings }: PracticeCouncil) {
    const screens = join(folder, 'screens');
    copyForTheCouncil(await builtScreens(root, forDevelopment), screens, settings);
    copyFileSync(AXE, join(screens, AXE_SERVED_AS));
    return serveTheScreens(screens, settings);
  }

  async function newContext() {
    const context = await browser.newContext({
      locale: 'en-GB',
      timezoneId: 'Europe/London',
      ignoreHTTPSErrors: true,
    });
    await answerTheTeamsLibrary(context);
    const atRest = await context.newPage();
    await atRest.goto(`${server?.address}/cannot-start.html`);
    const made = { context, atRest };
    contexts.push(made);
    return made;
  }

  async function clear(): Promise<void> {
    const pages = contexts.flatMap(({ context, atRest }) =>
      context.pages().filter((page) => page !== atRest),
    );
    await Promise.all(pages.map((page) => page.close()));
    await council?.close();
    council = null;
  }

  return {
    async startACouncil() {
      council = await startPracticeCouncil({
        folder: mkdtempSync(join(folder, 'council-')),
        ports,
      });
      server ??= await serveTheBuildFor(council);
      return { council, address: server.address };
    },
    async emptyPage(stored) {
      const free = contexts.find(({ context }) => context.pages().length === 1);
      const { context, atRest } = free ?? (await newContext());
      const { origin } = new URL(atRest.url());
      const session = await context.newCDPSession(atRest);
      await session.send('Storage.clearDataForOrigin', { origin, storageTypes: 'all' });
      await session.send('Network.clearBrowserCache');
      await session.detach();
      await atRest.evaluate(`Object.assign(localStorage, ${JSON.stringify(stored)})`);
      return context.newPage();
    },
    clear,
    async close() {
      await clear();
      await browser.close();
      await Promise.all([server?.close(), ...Object.values(ports).map((port) => port.close())]);
      rmSync(folder, { recursive: true, force: true });
    },
  };
}

function launchABrowser(hears?: string): Promise<Browser> {
  return chromium.launch({
    executablePath: CHROMIUM,
    env: { ...process.env, ...WITH_ITS_FACE },
    args: [
      ONE_PROCESS_FOR_ALL_PAGES,
      ...MICROPHONES,
      ...(hears === undefined ? [] : [`--use-file-for-fake-audio-capture=${hears}`]),
    ],
  });
}

/** One build serves every council of the process: only the addresses differ. */
const builds = new Map<string, Promise<string>>();

function builtScreens(root: string, forDevelopment: boolean): Promise<string> {
  if (!forDevelopment && root === join(PROJECT, 'screens')) {
    return Promise.resolve(join(BUILT_FOR_PRACTICE, 'screens'));
  }
  const mode = forDevelopment ? 'development' : 'production';
  const built = builds.get(root + mode) ?? buildTheScreens(root, mode);
  builds.set(root + mode, built);
  return built;
}

/**
 * In development React takes a stack trace of every element, which costs as much as all else that
 * it does. After some thousands a second it stops by itself: here it takes that many as taken from
 * the start. Its warnings stay the same.
 */
const reactWithoutOwnersStacks: Plugin = {
  name: 'react-without-owners-stacks',
  transform: {
    filter: { code: 'recentlyCreatedOwnerStacks' },
    handler: (code) => code.replaceAll(/(recentlyCreatedOwnerStacks(:| =)) 0/g, '$1 Infinity'),
  },
};

async function buildTheScreens(root: string, mode: string): Promise<string> {
  const outDir = mkdtempSync(join(tmpdir(), 'ondraval-built-'));
  process.once('exit', () => rmSync(outDir, { recursive: true, force: true }));
  const { ONDRAVAL_SETTINGS, NODE_ENV } = process.env;
  process.env.ONDRAVAL_SETTINGS = join(PROJECT, 'practice', 'council', 'settings.json');
  // React's build depends on this variable, which a test runner sets to something else.
  process.env.NODE_ENV = mode;
  try {
    await build({
      configFile: join(PROJECT, 'vite.screens.config.ts'),
      root,
      mode,
      logLevel: 'error',
      plugins: [reactWithoutOwnersStacks],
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
