/** Follows vorbels by asking it at once and every few seconds, each time without waiting for the last. */
import { every, type Timers } from '../../../tools/timers.ts';

export const READ_EVERY_MILLISECONDS = 5000;

/**
 * `counts` is to be asked after each wait: it is no longer so once nobody wants the answer, or once a
 * later reading was answered first, as can be where vorbels is slow.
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
