/**
 * Runs a screen's changes at vorbels, one at a time: a change asked for while another is under way is
 * dropped. A refusal keeps the name of its change, so that it is shown beside that change's button.
 */
import { createStore, type Readable } from '../../kit/state/store.ts';
import { failureText } from './failureText.ts';

export type ChangesRun = {
  /** The change under way. */
  working: string | null;
  refusal: { change: string; message: string } | null;
  /** How many changes have been made. */
  done: number;
};

export type ChangeRunner = Readable<ChangesRun> & {
  run(name: string, change: (token: string) => Promise<void>, afterDone?: () => void): void;
  /** Takes an old refusal away from beside a new attempt. */
  forget(): void;
  /** The screen is gone: a change in flight still ends, and nobody is told how. */
  end(): void;
};

export type ChangeRunnerParts = {
  tokenOrNotAccepted(): Promise<string>;
  checkSession(): void;
};

export function createChangeRunner(parts: ChangeRunnerParts): ChangeRunner {
  const { state, subscribe, set } = createStore<ChangesRun>({
    working: null,
    refusal: null,
    done: 0,
  });
  let hasEnded = false;

  async function make(
    name: string,
    change: (token: string) => Promise<void>,
    afterDone?: () => void,
  ): Promise<void> {
    try {
      await change(await parts.tokenOrNotAccepted());
      if (hasEnded) return;
      set({ ...state(), done: state().done + 1 });
      afterDone?.();
    } catch (failure) {
      if (hasEnded) return;
      const message = failureText(failure, parts.checkSession);
      set({ ...state(), refusal: { change: name, message } });
    }
    set({ ...state(), working: null });
  }

  return {
    state,
    subscribe,
    run(name, change, afterDone) {
      if (state().working !== null || hasEnded) return;
      set({ ...state(), working: name, refusal: null });
      void make(name, change, afterDone);
    },
    forget() {
      if (state().refusal !== null) set({ ...state(), refusal: null });
    },
    end() {
      hasEnded = true;
    },
  };
}
