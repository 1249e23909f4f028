/**
 * Renames a file that was just written. A virus scanner may look through it at that moment, and
 * Windows refuses to rename what another program holds.
 */
import { rename } from 'node:fs/promises';
import { pause, realTimers } from '../../../tools/timers.ts';
import { codeOf } from '../errors.ts';

const HELD_CODES: readonly (string | null)[] = ['EBUSY', 'EPERM', 'EACCES'];
const TRIED_AGAIN_AFTER_MILLISECONDS = 250;
const TRIED_AT_MOST = 40;

/** Fails with the last refusal once it has tried for ten seconds. */
export async function renameWhenFree(
  from: string,
  to: string,
  renameNow: (from: string, to: string) => Promise<void> = rename,
): Promise<void> {
  for (let tries = 1; ; tries += 1) {
    try {
      await renameNow(from, to);
      return;
    } catch (error) {
      if (!HELD_CODES.includes(codeOf(error)) || tries === TRIED_AT_MOST) throw error;
    }
    await pause(realTimers, TRIED_AGAIN_AFTER_MILLISECONDS);
  }
}
