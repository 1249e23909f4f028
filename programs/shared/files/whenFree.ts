/**
 * For a file that somebody else has open at that moment, if only to read it. Windows then refuses to
 * replace it; and while a virus scanner looks through a file that was just written, also to rename
 * it, or to open it for writing.
 */
import { rename } from 'node:fs/promises';
import { pause, realTimers } from '../../../tools/timers.ts';
import { codeOf } from '../errors.ts';

const HELD_CODES: readonly (string | null)[] = ['EBUSY', 'EPERM', 'EACCES'];
/** A reader is done at once, a virus scanner takes longer: the pauses double, up to the longest. */
const FIRST_PAUSE_MILLISECONDS = 5;
const LONGEST_PAUSE_MILLISECONDS = 250;
const WAITS_AT_MOST_MILLISECONDS = 10_000;
const WAITS_FOR_A_SMALL_FILE_AT_MOST_MILLISECONDS = 1000;

/** Fails with the last refusal once it has waited for the time. */
export async function whenFree<Result>(
  work: () => Promise<Result>,
  atMostMilliseconds = WAITS_AT_MOST_MILLISECONDS,
): Promise<Result> {
  let waited = 0;
  let nextPause = FIRST_PAUSE_MILLISECONDS;
  for (;;) {
    try {
      return await work();
    } catch (error) {
      if (!HELD_CODES.includes(codeOf(error)) || waited >= atMostMilliseconds) throw error;
    }
    await pause(realTimers, nextPause);
    waited += nextPause;
    nextPause = Math.min(2 * nextPause, LONGEST_PAUSE_MILLISECONDS);
  }
}

/**
 * Puts a small file that was just written in the place of the one before. A start or a Stop may wait
 * for this, so it soon gives up on a file that stays refused.
 */
export function replaceWhenFree(written: string, path: string): Promise<void> {
  return whenFree(() => rename(written, path), WAITS_FOR_A_SMALL_FILE_AT_MOST_MILLISECONDS);
}
