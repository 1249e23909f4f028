/**
 * Asks again while vorbels is in trouble: people must not lose sight of a long edit because one
 * read of it failed.
 */
import { isInTrouble } from '../../vorbels/client/vorbelsError.ts';

const TRIES_AT_MOST = 15;

export async function retryWhileTheServerIsInTrouble<Result>(
  request: () => Promise<Result>,
  wait: () => Promise<void>,
): Promise<Result> {
  for (let tries = 1; ; tries += 1) {
    try {
      return await request();
    } catch (error) {
      if (tries === TRIES_AT_MOST || !isInTrouble(error)) throw error;
    }
    await wait();
  }
}
