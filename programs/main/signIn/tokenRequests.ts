/**
 * Answers the screens about the sign-in kept on this computer, and tells it to the finishing
 * process, which needs it to send recordings. The sign-in goes nowhere else.
 */
import { DESKTOP_CHANNELS } from '../../../protocol/bridge.ts';
import { messageOf } from '../../shared/errors.ts';
import type { AnswerRequests } from '../runtime/desktopRuntime.ts';
import type { TokenStore } from './tokenStore.ts';

export type TokenRequestsParts = {
  readonly answer: AnswerRequests;
  readonly store: TokenStore;
  readonly finishing: {
    /** Null for no sign-in. */
    readonly tokenChanged: (token: string | null) => void;
    /** Calls the listener at each start of the finishing process. */
    readonly onReady: (listener: () => void) => void;
  };
  readonly log: (line: string) => void;
};

export const MESSAGE_NO_TOKEN_TO_KEEP = 'Refused: no token to keep';

export function answerTokenRequests({ answer, store, finishing, log }: TokenRequestsParts): void {
  async function tellTheOneKeptAtStart(): Promise<void> {
    try {
      finishing.tokenChanged(await store.read());
    } catch (error) {
      log(
        `the sign-in kept on this computer could not be read as the app started (${messageOf(error)}): the finishing job has none until someone signs in`,
      );
      finishing.tokenChanged(null);
    }
  }

  async function tellTheOneKept(): Promise<void> {
    try {
      finishing.tokenChanged(await store.read());
    } catch (error) {
      // The finishing process may have been told of a sign-in since, which must not be taken from
      // it.
      log(
        `the sign-in kept on this computer could not be read for the finishing job (${messageOf(error)}): it keeps what it was last told`,
      );
    }
  }

  void tellTheOneKeptAtStart();
  finishing.onReady(() => void tellTheOneKept());

  answer(DESKTOP_CHANNELS.readSessionToken, () => store.read());
  answer(DESKTOP_CHANNELS.keepSessionToken, async (_sender, token) => {
    if (typeof token !== 'string' || token === '') throw new Error(MESSAGE_NO_TOKEN_TO_KEEP);
    await store.keep(token);
    finishing.tokenChanged(token);
  });
  answer(DESKTOP_CHANNELS.forgetSessionToken, async () => {
    try {
      await store.forget();
    } finally {
      // The finishing process forgets the sign-in even when its file could not be removed.
      finishing.tokenChanged(null);
    }
  });
}
