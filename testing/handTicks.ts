/** Ticks that come when a test says so. */
import type { SecondTicks } from '../programs/capture/sound/ticks.ts';

export type HandTicks = SecondTicks & { tick(times?: number): void };

export function createHandTicks(): HandTicks {
  const listeners: (() => void)[] = [];
  let stopped = false;
  return {
    onTick: (listener) => void listeners.push(listener),
    stop: () => void (stopped = true),
    tick(times = 1) {
      // The flag is looked at between ticks, not between listeners: if a listener stops the ticks
      // during the first of tick(3), the others still hear that one, and two are dropped.
      for (let tick = 0; tick < times && !stopped; tick += 1) {
        for (const listener of listeners) listener();
      }
    },
  };
}
