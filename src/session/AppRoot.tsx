import type { ReactElement } from 'react';
import { isAppPageWithoutBridge } from '../device/view.ts';
import { AppShell } from '../kit/index.ts';
import { CrashBoundary } from './CrashBoundary.tsx';
import { SessionScreens } from './SessionScreens.tsx';
import { StoppedScreen } from './blocking/blockingScreens.tsx';

export function AppRoot(): ReactElement {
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
