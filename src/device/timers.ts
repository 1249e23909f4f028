/** Timers as controllers are given them, so that a test can hold the clock. */

export type Timers = {
  /** Calls back once after the time, unless the function it gives is called first. */
  after(milliseconds: number, callback: () => void): () => void;
};

export const pageTimers: Timers = {
  after(milliseconds, callback) {
    const timer = setTimeout(callback, milliseconds);
    return () => clearTimeout(timer);
  },
};

/** Calls back again and again, first after one such time. */
export function every({ after }: Timers, milliseconds: number, callback: () => void): () => void {
  let cancel = after(milliseconds, again);
  function again(): void {
    cancel = after(milliseconds, again);
    callback();
  }
  return () => cancel();
}

/** However the work ends, and for no longer than that. */
export function settledWithin(
  { after }: Timers,
  milliseconds: number,
  work: Promise<unknown>,
): Promise<void> {
  return new Promise((resolve) => {
    const cancel = after(milliseconds, resolve);
    const settled = () => {
      cancel();
      resolve();
    };
    work.then(settled, settled);
  });
}
