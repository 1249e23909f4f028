import type { ReactElement } from 'react';
import { isAppPageWithoutBridge, isTeamsView } from './device/view.ts';
import { AppShell } from './kit/index.ts';
import { onDemand } from './kit/onDemand.tsx';
import { CrashBoundary } from './session/CrashBoundary.tsx';
import { SessionScreens } from './session/SessionScreens.tsx';
import { StoppedScreen } from './session/blocking/blockingScreens.tsx';

const TeamsApp = onDemand<object>(
  'Ondraval',
  async () => (await import('./teams/TeamsApp.tsx')).default,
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
