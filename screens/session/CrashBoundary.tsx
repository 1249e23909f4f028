/*
 * Catches an error thrown while the screens below it are drawn, and draws a plain screen in their
 * place. The flag in its state is set by React and isn't cleared here, so both ways out reload the
 * page: one at once, the other after forgetting the stored session.
 */
import { Component, type ReactElement, type ReactNode } from 'react';
import { forgetStoredSessionToken } from '../device/storage/sessionTokenStore.ts';
import { AppShell, Button, Screen, useAction } from '../kit/index.ts';
import { reloadThePage } from '../device/view.ts';

/**
 * Shows what people can do after a screen has failed to draw. Only a reload gets them out of it.
 */
export class CrashBoundary extends Component<{ children: ReactNode }, { hasCrashed: boolean }> {
  override state = { hasCrashed: false };

  /**
   * React calls this during the failed draw, and the returned state makes the next `render` leave
   * out the children that threw.
   */
  static getDerivedStateFromError(): { hasCrashed: boolean } {
    return { hasCrashed: true };
  }

  override render(): ReactNode {
    return this.state.hasCrashed ? <CrashScreen /> : this.props.children;
  }
}

function CrashScreen(): ReactElement {
  const { running, run } = useAction();
  return (
    <AppShell>
      <Screen
        alone
        title="Something went wrong"
        footer={
          <Button
            variant="quiet"
            isPending={running !== null}
            onPress={() =>
              run(async () => {
                // Awaited before the reload, which would otherwise cut it short. A failure is
                // swallowed so that the page reloads even then.
                await forgetStoredSessionToken().catch(() => {});
                reloadThePage();
              })
            }
          >
            Sign out on this device
          </Button>
        }
      >
        <div className="form">
          <p>
            The app hit a problem it could not handle. Start it again, or sign out on this device.
          </p>
          <Button variant="primary" onPress={reloadThePage}>
            Start again
          </Button>
        </div>
      </Screen>
    </AppShell>
  );
}
