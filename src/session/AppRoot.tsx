/*
 * Picks what the whole application draws: the Teams tab by the page's address, a stopped screen in
 * a desktop window without its bridge, and otherwise the session's screens.
 */
import type { ReactElement } from 'react';
import { isAppPageWithoutBridge, isTeamsView } from '../device/view.ts';
import { AppShell } from '../kit/index.ts';
import { onDemand } from '../kit/onDemand.tsx';
import { CrashBoundary } from './CrashBoundary.tsx';
import { SessionScreens } from './SessionScreens.tsx';
import { StoppedScreen } from './blocking/blockingScreens.tsx';

/**
 * Made once, outside the component: a call inside AppRoot would give React a new component type at
 * each drawing.
 */
const TeamsApp = onDemand<object>(
  'Ondraval',
  async () => (await import('../teams/TeamsApp.tsx')).default,
  AppShell,
);

export function AppRoot(): ReactElement {
  if (isTeamsView()) return <TeamsApp />;
  return (
    <CrashBoundary>
      {isAppPageWithoutBridge() ? (
        <AppShell>
          <StoppedScreen />
        </AppShell>
      ) : (
        <SessionScreens />
      )}
    </CrashBoundary>
  );
}
