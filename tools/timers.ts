/** One-shot timers. Whatever waits is given them as a part, so that a test can hold the clock. */

export type Timers = {
  /** Calls back once after the time, unless the function it gives is called first. */
  after(milliseconds: number, callback: () => void): () => void;
};

export const realTimers: Timers = {
  after(milliseconds, callback) {
    const timer = setTimeout(callback, milliseconds);
    return () => clearTimeout(timer);
  },
};

/** Calls back each time that the time has passed again, until the function it gives is called. */
export function every(timers: Timers, milliseconds: number, callback: () => void): () => void {
  let cancel = timers.after(milliseconds, again);
  function again(): void {
    cancel = timers.after(milliseconds, again);
    callback();
  }
  return () => cancel();
}

/** Done once the time has passed. */
export function pause(timers: Timers, milliseconds: number): Promise<void> {
  return new Promise((resolve) => void timers.after(milliseconds, resolve));
}

/** True when the work ended within the time, whether it succeeded or failed. */
export function settledWithin(
  timers: Timers,
  milliseconds: number,
  work: Promise<unknown>,
): Promise<boolean> {
  return new Promise((resolve) => {
    const stopWaiting = timers.after(milliseconds, () => resolve(false));
    const settled = (): void => {
      stopWaiting();
      resolve(true);
    };
    work.then(settled, settled);
  });
}
