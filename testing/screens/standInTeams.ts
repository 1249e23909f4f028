/**
 * Microsoft Teams around the page, played inside it as a phone's Teams is: the tab talks to it through
 * Microsoft's own library.
 *
 *     await tellTeams(page, 'theme', 'dark');
 *     await askedOfTeams(page);                          // [['getContext'], …]
 */
import { randomBytes } from 'node:crypto';
import type { BrowserContext, Page } from 'playwright-core';

export type TeamsAround = {
  /** Who is signed in to Teams. Left out, nobody is, and Teams gives no sign-in. */
  account?: string;
  /** Where Teams shows the page, in Teams's own word. */
  frameContext?: string;
  subPageId?: string;
  theme?: string;
  /** True for a Teams that can't open another of the application's tabs. */
  staysInThisTab?: boolean;
};

type TeamsPushes = {
  theme: [theme: string];
  /** The person who adds the tab presses Save. */
  save: [];
};

export async function tellTeams<Name extends keyof TeamsPushes>(
  page: Page,
  name: Name,
  ...given: TeamsPushes[Name]
): Promise<void> {
  await page.evaluate(`standInTeams.${name}(...${JSON.stringify(given)})`);
}

/** Gives what Teams was asked, the oldest first: each name, then what was given with it. */
export function askedOfTeams(page: Page): Promise<unknown[][]> {
  return page.evaluate('standInTeams.asked');
}

/** Microsoft's library asks here who may embed the page. */
export const TEAMS_LIBRARY_ASKS = 'https://res.cdn.office.net';

export async function answerTheTeamsLibrary(context: BrowserContext): Promise<void> {
  await context.route(`${TEAMS_LIBRARY_ASKS}/**`, (route) =>
    route.fulfill({
      json: { validOrigins: ['teams.microsoft.com'] },
      headers: { 'Access-Control-Allow-Origin': '*' },
    }),
  );
}

export async function putTeamsAround(
  page: Page,
  teams: TeamsAround,
  believedTokens: Map<string, string>,
): Promise<void> {
  const { account } = teams;
  const token = account === undefined ? null : tokenFor(account);
  if (account !== undefined && token !== null) believedTokens.set(token, account);
  await page.addInitScript(playTeams, { ...teams, token });
}

function tokenFor(account: string): string {
  const payload = part({ preferred_username: account, nonce: randomBytes(12).toString('hex') });
  return `${part({ alg: 'RS256' })}.${payload}.not-signed`;
}

function part(facts: object): string {
  return Buffer.from(JSON.stringify(facts)).toString('base64url');
}

type Message = { id: number; uuidAsString: string; func: string; args: unknown[] };

/** This function is sent to the page as text, so it uses nothing from outside. */
function playTeams(teams: TeamsAround & { token: string | null }): void {
  const { frameContext = 'content', theme = 'default', subPageId, token, staysInThisTab } = teams;
  const asked: unknown[][] = [];
  const page = globalThis as unknown as Record<string, unknown>;
  const supports = { pages: { config: {}, ...(!staysInThisTab && { currentApp: {} }) } };
  const answers: Record<string, unknown[]> = {
    initialize: [frameContext, 'web', JSON.stringify({ apiVersion: 4, supports }), '2.0.0'],
    getContext: [{ frameContext, theme, subEntityId: subPageId, locale: 'en-gb' }],
    'authentication.getAuthToken': token === null ? [false, 'Refused'] : [true, token],
    'settings.setSettings': [true],
    'pages.currentApp.navigateTo': [null],
  };
  const tell = (data: object) =>
    setTimeout(() => (page['onNativeMessage'] as (event: object) => void)({ data }));

  page['nativeInterface'] = {
    framelessPostMessage(text: string) {
      const { id, uuidAsString, func, args } = JSON.parse(text) as Message;
      asked.push([func, ...args]);
      if (func in answers) tell({ id, uuidAsString, args: answers[func] });
    },
  };
  page['standInTeams'] = {
    asked,
    theme: (now: string) => tell({ func: 'themeChange', args: [now] }),
    save: () => tell({ func: 'settings.save', args: [{}] }),
  };
}
