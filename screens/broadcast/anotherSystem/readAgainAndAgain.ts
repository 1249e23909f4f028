/** Reads from vorbels at once and then every few seconds, without waiting for earlier answers. */
import { every, type Timers } from '../../../tools/timers.ts';

export const READ_EVERY_MILLISECONDS = 5000;

/**
 * Call `counts` after each wait. It gives false when the answer is no longer wanted, or when a
 * later read was answered first, which happens when vorbels is slow.
 */
export function readAgainAndAgain(
  timers: Timers,
  isStillWanted: () => boolean,
  read: (counts: () => boolean) => Promise<void>,
): () => void {
  let begun = 0;
  let taken = 0;
  function readOnce(): void {
    begun += 1;
    const thisOne = begun;
    void read(() => {
      if (!isStillWanted() || thisOne < taken) return false;
      taken = thisOne;
      return true;
    });
  }
  readOnce();
  return every(timers, READ_EVERY_MILLISECONDS, readOnce);
}
