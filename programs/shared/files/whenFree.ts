/**
 * For a file that was just written: a virus scanner may look through it at that moment, and Windows
 * then refuses to rename it, or to open it for writing.
 */
import { pause, realTimers } from '../../../tools/timers.ts';
import { codeOf } from '../errors.ts';

const HELD_CODES: readonly (string | null)[] = ['EBUSY', 'EPERM', 'EACCES'];
const TRIED_AGAIN_AFTER_MILLISECONDS = 250;
const TRIED_AT_MOST = 40;

/** Fails with the last refusal once it has tried for ten seconds. */
export async function whenFree<Result>(work: () => Promise<Result>): Promise<Result> {
  for (let tries = 1; ; tries += 1) {
    try {
      return await work();
    } catch (error) {
      if (!HELD_CODES.includes(codeOf(error)) || tries === TRIED_AT_MOST) throw error;
    }
    await pause(realTimers, TRIED_AGAIN_AFTER_MILLISECONDS);
  }
}
