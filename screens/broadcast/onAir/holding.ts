/**
 * Repeats that a button is held. If the repeats stop, the capture takes it that the button was let
 * go.
 */
import { every, type Timers } from '../../../tools/timers.ts';

const SAID_EVERY_MILLISECONDS = 500;

export type Holding = { press(): void; letGo(): void };

export function createHolding(timers: Timers, hold: () => void, letGo: () => void): Holding {
  let stopSaying: (() => void) | null = null;
  return {
    press() {
      if (stopSaying !== null) return;
      hold();
      stopSaying = every(timers, SAID_EVERY_MILLISECONDS, hold);
    },
    letGo() {
      if (stopSaying === null) return;
      stopSaying();
      stopSaying = null;
      letGo();
    },
  };
}
