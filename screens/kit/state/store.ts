/** A state that can be read whole, and a signal that it changed: what every controller gives a screen. */

export type Readable<State> = {
  /** The same value until something changes. */
  state(): State;
  subscribe(listener: () => void): () => void;
};

export type Store<State> = Readable<State> & { set(state: State): void };

export function createStore<State>(initial: State): Store<State> {
  const listeners = new Set<() => void>();
  let state = initial;
  return {
    state: () => state,
    subscribe(listener) {
      // One listener given twice is two subscriptions.
      const own = () => listener();
      listeners.add(own);
      return () => void listeners.delete(own);
    },
    set(next) {
      if (Object.is(state, next)) return;
      state = next;
      for (const listener of listeners) listener();
    },
  };
}
