/** What surrounds the page in Teams: where it is shown, in which colours, and who is signed in. */
import type { Timers } from '../../../tools/timers.ts';
import { createStore, type Readable } from '../../kit/state/store.ts';
import { TEAMS_PAGE_ID } from './tabAddresses.ts';
import type { TeamsClient } from './teamsClient.ts';

export type TeamsSurface = 'content' | 'sidePanel' | 'settings' | 'other';
export type TeamsTheme = 'default' | 'dark' | 'contrast';

export type TeamsHost = {
  surface: TeamsSurface;
  theme: TeamsTheme;
  onThemeChange(listener: (theme: TeamsTheme) => void): void;
  /** Which page was asked for within the application's own tab. */
  subPageId: string | null;
  openInTheAppTab(subPageId: string): Promise<void>;
  /** Fails when Teams refuses. */
  getToken(): Promise<string>;
};

/** Fails for a page that is not inside Teams. */
export async function connectToTeams(client: TeamsClient): Promise<TeamsHost> {
  await client.initialise();
  const { frameContext, subPageId, theme } = await client.readContext();
  return {
    surface: readSurface(frameContext),
    theme: readTheme(theme),
    onThemeChange: (listener) => client.onThemeChange((now) => listener(readTheme(now))),
    subPageId: subPageId || null,
    async openInTheAppTab(page) {
      if (!client.canNavigateWithinTheApp()) {
        throw new Error("Teams cannot open another of this app's tabs here.");
      }
      await client.navigateWithinTheApp(TEAMS_PAGE_ID, page);
    },
    getToken: () => client.getToken(),
  };
}

function readSurface(frameContext: string | null): TeamsSurface {
  switch (frameContext) {
    case 'content':
    case 'sidePanel':
      return frameContext;
    case 'settings':
    case 'remove':
      return 'settings';
    default:
      return 'other';
  }
}

function readTheme(theme: string | null): TeamsTheme {
  return theme === 'dark' || theme === 'contrast' ? theme : 'default';
}

export type TeamsConnectionState = {
  /** Null while the connection is made. */
  host: TeamsHost | null;
  theme: TeamsTheme;
  hasFailed: boolean;
};

export type TeamsConnection = Readable<TeamsConnectionState> & {
  /** Connects to Teams. Only the first call counts. */
  begin(): void;
};

/** How long Teams may take to answer, as it can fail to without saying so. */
export const TEAMS_ANSWERS_WITHIN_MILLISECONDS = 30_000;

export function createTeamsConnection(
  connect: () => Promise<TeamsHost>,
  timers: Timers,
): TeamsConnection {
  const store = createStore<TeamsConnectionState>({
    host: null,
    theme: 'default',
    hasFailed: false,
  });
  let hasBegun = false;

  function fail(): void {
    store.set({ ...store.state(), hasFailed: true });
  }

  async function begin(): Promise<void> {
    const cancel = timers.after(TEAMS_ANSWERS_WITHIN_MILLISECONDS, fail);
    try {
      const host = await connect();
      store.set({ host, theme: host.theme, hasFailed: false });
      host.onThemeChange((theme) => store.set({ ...store.state(), theme }));
    } catch {
      fail();
    } finally {
      cancel();
    }
  }

  return {
    state: store.state,
    subscribe: store.subscribe,
    begin() {
      if (hasBegun) return;
      hasBegun = true;
      void begin();
    },
  };
}
