/**
 * One-second ticks: seconds that the process ran, not seconds of the calendar. A computer that
 * slept makes up for none of them, so waking sets off no judgement that counts seconds.
 */
const TICK_MILLISECONDS = 1000;

export type SecondTicks = {
  /** Listeners are called in the order in which they were added. */
  onTick(listener: () => void): void;
  stop(): void;
};

export function startSecondTicks(): SecondTicks {
  const listeners: (() => void)[] = [];
  const timer = setInterval(() => {
    for (const listener of listeners) listener();
  }, TICK_MILLISECONDS);
  return {
    onTick: (listener) => void listeners.push(listener),
    stop: () => clearInterval(timer),
  };
}
