import { type ComponentType, type ReactElement, type ReactNode, useEffect, useState } from 'react';
import { realTimers } from '../../tools/timers.ts';
import { Button } from './buttons/Button.tsx';
import { Screen } from './frame/Screen.tsx';
import { CouldNotRead } from './telling/CouldNotRead.tsx';

export type ScreenOnDemand<Props> = ComponentType<Props> & {
  /** Loads the screen early, once the browser has nothing else to do. */
  loadWhenIdle(): () => void;
};

const WITHOUT_WORD_OF_IDLENESS_MILLISECONDS = 3000;

/**
 * A screen whose code is loaded when it is first opened. Until then, it shows its title and a way
 * back. Loading can fail if the screens come from a server, which does no harm to anything else
 * that runs.
 */
export function onDemand<Props extends { onBack?: () => void }>(
  title: string,
  load: () => Promise<ComponentType<Props>>,
  /**
   * For a screen that brings its own frame. Nothing is shown while it loads, and this frame if that
   * fails.
   */
  Frame?: ComponentType<{ children: ReactNode }>,
): ScreenOnDemand<Props> {
  let loaded: ComponentType<Props> | null = null;

  async function loadIt(): Promise<ComponentType<Props>> {
    loaded ??= await load();
    return loaded;
  }
  /** A failure here does no harm, as opening the screen loads it again. */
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
