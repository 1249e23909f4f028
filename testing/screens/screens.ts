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
import type { Page } from 'playwright-core';
import { COUNCIL } from '../../practice/council/example.ts';
import type { PracticeCouncil } from '../../practice/council/council.ts';
import { type CaptureStatus, NOT_CAPTURING } from '../../protocol/captureProtocol.ts';
import type { Recording } from '../../protocol/finishProtocol.ts';
import { AXE_SERVED_AS, type Lane, type ScreensBuild, createLane } from './lane.ts';
import { playTheDesktop } from './standInDesktop.ts';
import { putTeamsAround, type TeamsAround } from './standInTeams.ts';

export type ScreensOptions = {
  /** The id of one of the council's people. Left out, nobody is signed in. */
  signedInAs?: number;
  width?: number;
  height?: number;
  /** Plays the desktop application, whose capture says this. */
  desktop?: {
    platform?: 'mac' | 'windows';
    status?: Partial<CaptureStatus>;
    recordings?: readonly Recording[];
  };
  /** Plays Microsoft Teams around the page. The address says so too. */
  teams?: TeamsAround;
  /** The page's address, from its path on. */
  at?: string;
  userAgent?: string;
  /** Asks for less motion, as some people's systems do. */
  isStill?: boolean;
  /** Opens another tab in this page's browser. */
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

const NO_FAULTS = [
  'Download the React DevTools',
  // Also said of a field that is only hidden, with its label. axe tells of one that has none.
  'If you do not provide a visible label, you must specify an aria-label',
];

export async function startScreens(build: ScreensBuild = {}): Promise<Screens> {
  const lane = await createLane(build);
  return { ...(await startScreensIn(lane)), close: lane.close };
}

/** Starts screens in a lane, which is free for others once they are closed. */
export async function startScreensIn(lane: Lane): Promise<Screens> {
  const { council, address } = await lane.startACouncil();
  const said = new WeakMap<Page, string[]>();

  function signIn(id: number): string {
    const token = randomBytes(12).toString('base64url');
    council.store.signedIn.set(token, { id, council: COUNCIL });
    return token;
  }

  async function openAnEmptyPage(options: ScreensOptions): Promise<Page> {
    const { signedInAs, desktop, teams, userAgent } = options;
    const token = signedInAs === undefined ? null : signIn(signedInAs);
    const isABrowsers = token !== null && !desktop;
    const page = await lane.emptyPage(isABrowsers ? { 'session-token': token } : {});
    if (desktop) {
      await page.addInitScript(playTheDesktop, {
        vorbelsUrl: council.settings.vorbelsUrl ?? '',
        token,
        platform: desktop.platform ?? 'windows',
        idle: NOT_CAPTURING,
        status: desktop.status ?? {},
        recordings: desktop.recordings ?? [],
      });
    }
    if (teams) await putTeamsAround(page, teams, council.store.microsoftTokens);
    if (userAgent !== undefined) {
      const session = await page.context().newCDPSession(page);
      await session.send('Emulation.setUserAgentOverride', { userAgent });
    }
    return page;
  }

  return {
    council,
    address,
    async open(options = {}) {
      const { besides, isStill, width = 1280, height = 800 } = options;
      const page = await (besides?.context().newPage() ?? openAnEmptyPage(options));
      await page.setViewportSize({ width, height });
      if (isStill) await page.emulateMedia({ reducedMotion: 'reduce' });
      const lines: string[] = [];
      said.set(page, lines);
      page.on('console', (line) => {
        const text = `${line.type()}: ${line.text()}`;
        if (!NO_FAULTS.some((known) => text.includes(known))) lines.push(text);
      });
      page.on('pageerror', (error) => lines.push(`failed: ${error.message}`));
      // A click that finds its button not to be pressed yet would scroll the page before it tries again.
      await page.addLocatorHandler(page.locator('[data-not-yet]').first(), async () => {});
      await page.goto(address + (options.at ?? (options.teams ? '/?view=teams' : '/')));
      return page;
    },
    async faultsOf(page) {
      await page.addScriptTag({ url: AXE_SERVED_AS });
      await page.evaluate(ALL_HAS_APPEARED);
      const found = await page.evaluate<string[]>(AXE_FINDINGS);
      return [...found, ...(said.get(page) ?? [])];
    },
    close: lane.clear,
  };
}

/** Colours are judged only once everything has appeared, as it is paler until then. */
const ALL_HAS_APPEARED = `Promise.allSettled(document.getAnimations()
  .filter(({ effect }) => Number.isFinite(effect.getComputedTiming().endTime))
  .map(({ finished }) => finished)).then(() => {})`;

/**
 * Small findings count too: none is allowed to stay. What the controls have read out is drawn nowhere,
 * and can outlast what it names.
 */
const AXE_FINDINGS = `axe.run({ exclude: ['[data-live-announcer]'] }, { resultTypes: ['violations'] }).then(({ violations }) =>
  violations.flatMap(({ impact, help, nodes }) =>
    nodes.map(({ target }) => 'axe, ' + impact + ': ' + help + ' at ' + target.join(' '))))`;
