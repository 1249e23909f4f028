/**
 * Makes a screen's changes, one at a time, and keeps what came of the last one: a change asked for while
 * another is under way is dropped. The outcome names its change, so that it is said beside its button.
 */
import type { Outcome } from '../telling/OutcomeSaid.tsx';
import { createStore, type Readable } from './store.ts';

export type ChangesRun<Change = string> = {
  /** The change under way. */
  working: Change | null;
  /** Null too where a change that is made has nothing to say. It is of no change where none was asked for. */
  outcome: (Outcome & { change: Change | null }) | null;
  /** How many changes have been made. */
  done: number;
};

export type ChangeRunner<Change = string> = Readable<ChangesRun<Change>> & {
  /** The work gives the sentence that says what was done, where there is one. */
  run(change: Change, work: () => Promise<string | void>, afterDone?: () => void): void;
  /** Says what came of something else. */
  say(outcome: Outcome): void;
  /** Takes an old outcome away from beside a new attempt. */
  forget(): void;
  /** The screen is gone: a change in flight still ends, and nobody is told how. */
  end(): void;
};

export type ChangeRunnerParts<Change = string> = {
  inWords(failure: unknown, change: Change): string;
  /** Given null after a change that was made. The change is under way until this is over. */
  afterEach?(failure: unknown, change: Change): void | Promise<void>;
};

export const NO_CHANGES_RUN = { working: null, outcome: null, done: 0 } as const;

export function createChangeRunner<Change = string>(
  parts: ChangeRunnerParts<Change>,
): ChangeRunner<Change> {
  const { state, subscribe, set } = createStore<ChangesRun<Change>>(NO_CHANGES_RUN);
  let hasEnded = false;
  const put = (changed: Partial<ChangesRun<Change>>) => {
    if (!hasEnded) set({ ...state(), ...changed });
  };

  async function make(
    change: Change,
    work: () => Promise<string | void>,
    afterDone?: () => void,
  ): Promise<void> {
    let failed: unknown = null;
    try {
      const text = await work();
      if (hasEnded) return;
      put({ outcome: text ? { change, text, isRefusal: false } : null, done: state().done + 1 });
      afterDone?.();
    } catch (failure) {
      if (hasEnded) return;
      failed = failure;
      put({ outcome: { change, text: parts.inWords(failure, change), isRefusal: true } });
    }
    await parts.afterEach?.(failed, change);
    put({ working: null });
  }

  return {
    state,
    subscribe,
    run(change, work, afterDone) {
      if (state().working !== null || hasEnded) return;
      put({ working: change, outcome: null });
      void make(change, work, afterDone);
    },
    say: (outcome) => put({ outcome: { ...outcome, change: null } }),
    forget() {
      if (state().outcome !== null) put({ outcome: null });
    },
    end() {
      hasEnded = true;
    },
  };
}
