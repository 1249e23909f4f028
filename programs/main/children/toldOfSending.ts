/**
 * How often the screens are told that the recordings have changed: at once when a state changes,
 * once a second at most while only bytes are sent, and always after the last change.
 */
import type { Timers } from '../../../tools/timers.ts';

export type ToldOfSending = { changed(onlyTheBytesSent: boolean): void };

const BYTES_TOLD_NO_MORE_OFTEN_THAN_MILLISECONDS = 1000;

/** `now` is a monotonic clock. */
export function toldOfSendingOnTime(
  tell: () => void,
  now: () => number,
  timers: Timers,
): ToldOfSending {
  let lastToldAt = -Infinity;
  let cancelTheOneOwed: (() => void) | null = null;

  function tellNow(): void {
    cancelTheOneOwed?.();
    cancelTheOneOwed = null;
    lastToldAt = now();
    tell();
  }

  return {
    changed(onlyTheBytesSent) {
      const left = lastToldAt + BYTES_TOLD_NO_MORE_OFTEN_THAN_MILLISECONDS - now();
      if (!onlyTheBytesSent || left <= 0) tellNow();
      else cancelTheOneOwed ??= timers.after(left, tellNow);
    },
  };
}
