import { useEffectEvent, useLayoutEffect, useState, useSyncExternalStore } from 'react';
import type { Readable } from './store.ts';

/**
 * Keeps a controller for as long as the component lives, or until `madeFor` changes: then it is
 * ended and another one made. It is made in an effect, so that React, which can run effects twice,
 * leaves none behind. The first drawing therefore has no controller yet, and is never seen.
 */
export function useController<Controller extends { end(): void }>(
  make: () => Controller,
  madeFor: string | number = '',
): Controller | null {
  const [controller, setController] = useState<Controller | null>(null);
  const makeNow = useEffectEvent(make);
  useLayoutEffect(() => {
    const made = makeNow();
    setController(made);
    return () => {
      made.end();
      setController(null);
    };
  }, [madeFor]);
  return controller;
}

/** Draws the component again whenever the state changes. */
export function useStore<State>({ subscribe, state }: Readable<State>): State {
  return useSyncExternalStore(subscribe, state);
}
