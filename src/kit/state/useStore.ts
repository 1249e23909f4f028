import { useSyncExternalStore } from 'react';
import type { Readable } from './store.ts';

/** Draws the component again with each change of a controller's or a store's state. */
export function useStore<State>({ subscribe, state }: Readable<State>): State {
  return useSyncExternalStore(subscribe, state);
}
