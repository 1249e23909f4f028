/**
 * One-second ticks. They count the seconds in which the process ran: those that the computer slept
 * are never made up for, and so no rule that counts seconds is set off by a waking.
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
