/** The number of people who listen to the meeting on air, read every minute. */
import { every, type Timers } from '../../../tools/timers.ts';
import { createStore, type Readable } from '../../kit/state/store.ts';
import { LISTENERS_NOT_KNOWN, type ListenersNow } from '../../vorbels/broadcasts/monitor.ts';
import { type ListenersThen, mergeListenerHistory } from './listenerHistory.ts';

/**
 * The latest reading, together with the samples gathered over the readings so far.
 */
export type ListenersState = ListenersNow & { history: readonly ListenersThen[] };

export type ListenersParts = {
  readListeners(): Promise<ListenersNow>;
  timers: Timers;
};

const READ_EVERY_MILLISECONDS = 60_000;

export const NO_LISTENERS_YET: ListenersState = { ...LISTENERS_NOT_KNOWN, history: [] };

export function createListeners(parts: ListenersParts): Readable<ListenersState> & { end(): void } {
  const { timers } = parts;
  const listeners = createStore(NO_LISTENERS_YET);
  let hasEnded = false;

  // The history is taken from the store after the wait, so a reading that finished in the meantime
  // keeps its samples. An answer that comes after the end is dropped.
  async function read(): Promise<void> {
    const now = await parts.readListeners();
    if (hasEnded) return;
    const history = mergeListenerHistory(listeners.state().history, now.trend);
    listeners.set({ ...now, history });
  }

  void read();
  const stopReading = every(timers, READ_EVERY_MILLISECONDS, () => void read());
  return {
    state: listeners.state,
    subscribe: listeners.subscribe,
    // Stopping the timer does not stop a reading that is under way, so the flag is needed as well.
    end() {
      hasEnded = true;
      stopReading();
    },
  };
}
