/*
 * Reads the listeners for a component through the signed-in session and gives the newest state,
 * with its history cut to the broadcast's start.
 */
import { realTimers } from '../../../tools/timers.ts';
import { createStore, useController, useStore } from '../../kit/index.ts';
import { useVorbelsSession } from '../../vorbels/useVorbelsSession.ts';
import { readListeners } from '../../vorbels/broadcasts/monitor.ts';
import { sinceTheStart } from './listenerHistory.ts';
import { createListeners, type ListenersState, NO_LISTENERS_YET } from './listeners.ts';

/**
 * Stands in while there is no controller yet, so that `useStore` has a store to read on each
 * render.
 */
const NOT_READ_YET = createStore(NO_LISTENERS_YET);

export function useListeners(broadcastStart: number | null = null): ListenersState {
  const session = useVorbelsSession();
  const controller = useController(() =>
    createListeners({
      readListeners: () => readListeners(session),
      timers: realTimers,
    }),
  );
  const state = useStore(controller ?? NOT_READ_YET);
  // The store keeps the whole history, so a start that becomes known later still applies.
  return { ...state, history: sinceTheStart(state.history, broadcastStart) };
}
