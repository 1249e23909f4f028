import { realTimers } from '../../../tools/timers.ts';
import { createStore, useController, useStore } from '../../kit/index.ts';
import { currentSessionToken } from '../../vorbels/client/currentSessionToken.ts';
import { readListeners } from '../../vorbels/broadcasts/monitor.ts';
import { sinceTheStart } from './listenerHistory.ts';
import { createListeners, type ListenersState, NO_LISTENERS_YET } from './listeners.ts';

const NOT_READ_YET = createStore(NO_LISTENERS_YET);

/** The token is given in place of the session's. */
export function useListeners(
  council: string,
  broadcastStart: number | null = null,
  token: string | null = null,
): ListenersState {
  const controller = useController(
    () =>
      createListeners({
        council,
        currentSessionToken: token === null ? currentSessionToken : async () => token,
        readListeners,
        timers: realTimers,
      }),
    `${council} ${token}`,
  );
  const state = useStore(controller ?? NOT_READ_YET);
  return { ...state, history: sinceTheStart(state.history, broadcastStart) };
}
