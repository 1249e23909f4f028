/**
 * Runs a screen's changes at vorbels, one at a time: a change asked for while another is under way is
 * dropped. A refusal keeps the name of its change, so that it is shown beside that change's button.
 */
import { NOT_ACCEPTED_MESSAGE, VorbelsError } from '../../vorbels/vorbelsError.ts';
import { failureText } from './failureText.ts';

export type ChangesRun = {
  /** The change under way. */
  working: string | null;
  refusal: { change: string; message: string } | null;
  /** How many changes have been made. */
  done: number;
};

export type ChangeRunner = {
  /** The same record until something changes. */
  state(): ChangesRun;
  subscribe(listener: () => void): () => void;
  run(name: string, change: (token: string) => Promise<void>, afterDone?: () => void): void;
  /** Takes an old refusal away from beside a new attempt. */
  forget(): void;
  /** The screen is gone: a change in flight still ends, and nobody is told how. */
  end(): void;
};

export type ChangeRunnerParts = {
  currentSessionToken(): Promise<string | null>;
  checkSession(): void;
};

export async function tokenOrNotAccepted({
  currentSessionToken,
}: Pick<ChangeRunnerParts, 'currentSessionToken'>): Promise<string> {
  const token = await currentSessionToken();
  if (token === null) throw new VorbelsError(401, NOT_ACCEPTED_MESSAGE);
  return token;
}

export function createChangeRunner(parts: ChangeRunnerParts): ChangeRunner {
  const listeners = new Set<() => void>();
  let state: ChangesRun = { working: null, refusal: null, done: 0 };
  let hasEnded = false;

  function set(change: Partial<ChangesRun>): void {
    if (hasEnded) return;
    state = { ...state, ...change };
    for (const listener of listeners) listener();
  }

  async function make(
    name: string,
    change: (token: string) => Promise<void>,
    afterDone?: () => void,
  ): Promise<void> {
    try {
      await change(await tokenOrNotAccepted(parts));
      if (hasEnded) return;
      set({ done: state.done + 1 });
      afterDone?.();
    } catch (failure) {
      if (hasEnded) return;
      set({ refusal: { change: name, message: failureText(failure, parts.checkSession) } });
    }
    set({ working: null });
  }

  return {
    state: () => state,
    subscribe(listener) {
      listeners.add(listener);
      return () => void listeners.delete(listener);
    },
    run(name, change, afterDone) {
      if (state.working !== null || hasEnded) return;
      set({ working: name, refusal: null });
      void make(name, change, afterDone);
    },
    forget() {
      if (state.refusal !== null) set({ refusal: null });
    },
    end() {
      hasEnded = true;
    },
  };
}
