import {
  type ComponentType,
  Fragment,
  type ReactElement,
  type ReactNode,
  useCallback,
  useEffect,
  useState,
} from 'react';
import { Screen } from './frame/Screen.tsx';
import { CouldNotRead } from './telling/CouldNotRead.tsx';

/**
 * A screen whose part of the application is loaded when it is first opened. It can fail, where the
 * screens come from a server; whatever else runs then goes on.
 */
export function onDemand<Props extends object>(
  title: string,
  load: () => Promise<ComponentType<Props>>,
  /** Where there is no frame around it yet. */
  Frame: ComponentType<{ children: ReactNode }> = Fragment,
): ComponentType<Props> {
  let loaded: ComponentType<Props> | null = null;

  return function OnDemand(props: Props): ReactElement | null {
    const [Part, setPart] = useState(() => loaded);
    const [hasFailed, setHasFailed] = useState(false);
    const tryToLoad = useCallback(() => {
      setHasFailed(false);
      async function loadIt(): Promise<void> {
        loaded = await load();
        setPart(() => loaded);
      }
      loadIt().catch(() => setHasFailed(true));
    }, []);
    useEffect(() => {
      if (loaded === null) tryToLoad();
    }, [tryToLoad]);
    if (Part) return <Part {...props} />;
    if (!hasFailed) return null;
    return (
      <Frame>
        <Screen title={title}>
          <CouldNotRead
            message="This page could not be opened. Check the connection and try again."
            onTryAgain={tryToLoad}
          />
        </Screen>
      </Frame>
    );
  };
}
