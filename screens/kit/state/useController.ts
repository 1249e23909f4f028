import { useEffectEvent, useLayoutEffect, useState, useSyncExternalStore } from 'react';
import type { Readable } from './store.ts';

/**
 * A controller that lives as long as the component, or until `madeFor` changes: then it is ended and
 * another made. It is made in an effect, so that an effect run twice leaves none behind; the first
 * drawing has none yet, and nobody sees that one.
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

/** Draws the component again with each change of a controller's or a store's state. */
export function useStore<State>({ subscribe, state }: Readable<State>): State {
  return useSyncExternalStore(subscribe, state);
}
