import { type ComponentType, type ReactElement, type ReactNode, useEffect, useState } from 'react';
import { realTimers } from '../../tools/timers.ts';
import { Button } from './buttons/Button.tsx';
import { Screen } from './frame/Screen.tsx';
import { CouldNotRead } from './telling/CouldNotRead.tsx';

export type ScreenOnDemand<Props> = ComponentType<Props> & {
  /** Before it is opened, once the browser has nothing else to do. */
  loadWhenIdle(): () => void;
};

const WITHOUT_WORD_OF_IDLENESS_MILLISECONDS = 3000;

/**
 * A screen whose part of the application is loaded when it is first opened, and has its title and its
 * way back until then. It can fail, where the screens come from a server; whatever else runs then goes on.
 */
export function onDemand<Props extends { onBack?: () => void }>(
  title: string,
  load: () => Promise<ComponentType<Props>>,
  /** Where there is no frame around it yet, nor is it known which it will be. */
  Frame?: ComponentType<{ children: ReactNode }>,
): ScreenOnDemand<Props> {
  let loaded: ComponentType<Props> | null = null;

  async function loadIt(): Promise<ComponentType<Props>> {
    loaded ??= await load();
    return loaded;
  }
  /** If it fails, it is tried again when the screen is opened. */
  const loadAhead = () => void loadIt().catch(() => {});

  function OnDemand(props: Props): ReactElement | null {
    const [Part, setPart] = useState(() => loaded);
    const [hasFailed, setHasFailed] = useState(false);
    const isWanted = Part === null && !hasFailed;
    useEffect(() => {
      if (!isWanted) return;
      loadIt().then(
        (part) => setPart(() => part),
        () => setHasFailed(true),
      );
    }, [isWanted]);
    if (Part) return <Part {...props} />;
    if (Frame && !hasFailed) return null;
    const { onBack } = props;
    const screen = (
      <Screen title={title} footer={onBack && <Button onPress={onBack}>Back</Button>}>
        {hasFailed && (
          <CouldNotRead
            message="This page could not be opened. Check the connection and try again."
            onTryAgain={() => setHasFailed(false)}
          />
        )}
      </Screen>
    );
    return Frame ? <Frame>{screen}</Frame> : screen;
  }

  return Object.assign(OnDemand, {
    loadWhenIdle() {
      if (!('requestIdleCallback' in window)) {
        return realTimers.after(WITHOUT_WORD_OF_IDLENESS_MILLISECONDS, loadAhead);
      }
      const waiting = requestIdleCallback(loadAhead);
      return () => cancelIdleCallback(waiting);
    },
  });
}
