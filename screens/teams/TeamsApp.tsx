/*
 * Connects to the Teams host and picks the screen for the surface the host reports. The connection
 * is a store: an effect begins it, and its state supplies the theme for the whole document and the
 * props for the screen. The settings surface registers the tab, and any other surface goes on to
 * the sign-in. The crash boundary encloses all these screens.
 */
import { type ReactElement, useEffect, useState } from 'react';
import { realTimers } from '../../tools/timers.ts';
import { FormMessage, Status, useReading, useStore } from '../kit/index.ts';
import { CrashBoundary } from '../session/CrashBoundary.tsx';
import { microsoftTeams } from './host/microsoftTeams.ts';
import { registerTheTab } from './host/registerTheTab.ts';
import { isWholeAppWanted, teamsContentAddress } from './host/tabAddresses.ts';
import type { TeamsClient } from './host/teamsClient.ts';
import {
  connectToTeams,
  createTeamsConnection,
  type TeamsConnectionState,
} from './host/teamsHost.ts';
import { TeamsSignedIn } from './signIn/TeamsSignedIn.tsx';
import { TeamsFrame, TeamsMessage } from './TeamsFrame.tsx';
import { ADD_THE_TAB_WORDS, TEAMS_TAB_WORDS } from './teamsWords.ts';

/** Ondraval inside Microsoft Teams: in the tab of a meeting, or in a tab of its own. */
export default function TeamsApp({ client = microsoftTeams }: { client?: TeamsClient }) {
  // The initialiser runs for the first render only, so the connection stays the same across
  // renders. A different client passed later would not reach it.
  const [connection] = useState(() =>
    createTeamsConnection(() => connectToTeams(client), realTimers),
  );
  // What begin returns is handed to React as the effect's cleanup.
  useEffect(() => connection.begin(), [connection]);
  const state = useStore(connection);
  const { theme, host } = state;
  useEffect(() => {
    const page = document.documentElement;
    page.dataset['teamsTheme'] = theme;
    // Runs before the next theme is set and on unmount, so the document does not keep a theme
    // after this component has gone.
    return () => page.removeAttribute('data-teams-theme');
  }, [theme]);
  return (
    <CrashBoundary>
      <div data-surface={host?.surface ?? 'opening'}>
        <ScreenOnTheSurface {...state} client={client} />
      </div>
    </CrashBoundary>
  );
}

type ScreenOnTheSurfaceProps = TeamsConnectionState & { client: TeamsClient };

/**
 * The failure is tested before the missing host; otherwise a connection that failed without a host
 * would go on showing the opening words.
 */
function ScreenOnTheSurface({ host, hasFailed, client }: ScreenOnTheSurfaceProps): ReactElement {
  if (hasFailed) return <TeamsMessage hasFailed>{TEAMS_TAB_WORDS.notInTeams}</TeamsMessage>;
  if (host === null) return <TeamsMessage>{TEAMS_TAB_WORDS.opening}</TeamsMessage>;
  if (host.surface === 'settings') return <AddTheTab client={client} />;
  return <TeamsSignedIn host={host} isWholeAppWanted={isWholeAppWanted(window.location.search)} />;
}

/** Shown while somebody adds Ondraval to a meeting, until they press Save in Teams. */
function AddTheTab({ client }: { client: TeamsClient }): ReactElement {
  // Registering is treated as a reading, so its outcome picks the words: a failure shows the form
  // message, and the ready words wait until it has loaded.
  const { reading } = useReading(() =>
    registerTheTab(client, teamsContentAddress(window.location)),
  );
  return (
    <TeamsFrame alone title={ADD_THE_TAB_WORDS.heading}>
      {reading.read === 'failed' ? (
        <FormMessage message={ADD_THE_TAB_WORDS.failed} />
      ) : (
        <Status>{reading.read === 'loaded' && ADD_THE_TAB_WORDS.ready}</Status>
      )}
    </TeamsFrame>
  );
}
