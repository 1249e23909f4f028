/** Timers and waits that all end together, with the screen or the task that they belong to. */
import type { Timers } from '../../../../tools/timers.ts';

export type Lifetime = Timers & {
  isOver(): boolean;
  /** Never settles once the lifetime is over, so that whatever was to follow doesn't happen. */
  wait(milliseconds: number): Promise<void>;
  end(): void;
};

export function createLifetime(timers: Timers): Lifetime {
  const cancels = new Set<() => void>();
  let isOver = false;

  function after(milliseconds: number, callback: () => void): () => void {
    if (isOver) return () => {};
    const cancelTimer = timers.after(milliseconds, () => {
      cancels.delete(cancel);
      callback();
    });
    function cancel(): void {
      cancels.delete(cancel);
      cancelTimer();
    }
    cancels.add(cancel);
    return cancel;
  }

  return {
    after,
    isOver: () => isOver,
    wait: (milliseconds) => new Promise((resolve) => void after(milliseconds, resolve)),
    end() {
      isOver = true;
      for (const cancel of cancels) cancel();
    },
  };
}
