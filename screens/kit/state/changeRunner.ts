/**
 * Makes a screen's changes one at a time, and keeps the outcome of the last one. A change that is
 * asked for while another is under way is dropped. An outcome names its change, so that the screen
 * can show it beside the right button.
 */
import type { Outcome } from '../telling/OutcomeSaid.tsx';
import { createStore, type Readable } from './store.ts';

export type ChangesRun<Change = string> = {
  /** The change under way. */
  working: Change | null;
  /**
   * The outcome of the last change. Null also when a change was made and there is nothing to say.
   * Its `change` is null when the sentence is about something else.
   */
  outcome: (Outcome & { change: Change | null }) | null;
  /** The number of changes that have been made. */
  done: number;
};

export type ChangeRunner<Change = string> = Readable<ChangesRun<Change>> & {
  /** Runs a change. `work` can give a sentence that says what was done. */
  run(change: Change, work: () => Promise<string | void>, afterDone?: () => void): void;
  /** Shows a sentence about something else. With a `change`, it stands where that one's would. */
  say(outcome: Outcome & { change?: Change }): void;
  /** Removes the old outcome when a new attempt begins. */
  forget(): void;
  /** Called when the screen is gone. A change under way still ends, but its outcome is dropped. */
  end(): void;
};

export type ChangeRunnerParts<Change = string> = {
  inWords(failure: unknown, change: Change): string;
  /**
   * Called after each change, with null if it was made. The change counts as under way until this
   * has ended.
   */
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
    say: (outcome) => put({ outcome: { change: null, ...outcome } }),
    forget() {
      if (state().outcome !== null) put({ outcome: null });
    },
    end() {
      hasEnded = true;
    },
  };
}
