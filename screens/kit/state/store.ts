/**
 * A state that can be read whole, with a signal when it changes. Every controller gives one to its
 * screen.
 */

export type Readable<State> = {
  /** Gives the same object until something changes. */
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
      // A wrapper for each caller, so that a listener that is given twice counts twice.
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

/** Settles with the state as soon as it passes `isSo`. */
export function whenItIs<State>(
  { state, subscribe }: Readable<State>,
  isSo: (state: State) => boolean,
): Promise<State> {
  return new Promise((resolve) => {
    const look = () => {
      if (!isSo(state())) return;
      stop();
      resolve(state());
    };
    const stop = subscribe(look);
    look();
  });
}
