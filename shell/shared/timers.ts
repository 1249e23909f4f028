/** One-shot timers as components are given them, so that a test can hold the clock. */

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
