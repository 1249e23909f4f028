/**
 * One sign-in with Microsoft at a time, in the computer's own browser, and one swap of the code
 * that it gave. The screens build both requests and read both answers; this module only carries
 * them, and refuses what doesn't belong to the sign-in that this application has just asked for.
 */
import type { MicrosoftOutcome, MicrosoftTokenAnswer } from '../../../protocol/bridge.ts';
import { realTimers, type Timers } from '../../../tools/timers.ts';
import { isMicrosoftTokenAddress, isSwapFor, signInDetails } from './microsoftAddresses.ts';
import type { ReturnListener } from './microsoftReturn.ts';

export type MicrosoftSignIn = {
  /** Gives the address that Microsoft is to return to. */
  listen(): Promise<string>;
  ask(address: unknown): Promise<MicrosoftOutcome>;
  cancel(): void;
  post(address: unknown, form: unknown): Promise<MicrosoftTokenAnswer>;
};

export type MicrosoftSignInParts = {
  readonly listen: () => Promise<ReturnListener>;
  readonly openInBrowser: (address: string) => Promise<void>;
  readonly post: (address: string, form: string) => Promise<MicrosoftTokenAnswer>;
  /** Shows the window over the browser, which is in front. */
  readonly showWindow: () => void;
  readonly timers?: Timers;
};

export const MESSAGE_NOT_OUR_SIGN_IN = 'Refused: not a Microsoft sign-in this app is listening for';
export const MESSAGE_NOT_OUR_SWAP =
  'Refused: not the swap for a Microsoft sign-in this app has just heard from';

/** As long as the screens allow a sign-in. */
const WAIT_LIMIT_MILLISECONDS = 3_600_000;

export function createMicrosoftSignIn(parts: MicrosoftSignInParts): MicrosoftSignIn {
  const { timers = realTimers } = parts;
  let current: { readonly listener: ReturnListener; readonly forgetTheLimit: () => void } | null =
    null;
  /** The last listener that was closed because its time was up. */
  let outOfTime: ReturnListener | null = null;
  /** The address to which the last sign-in returned, until its code is swapped. */
  let swapOwedTo: string | null = null;

  function close(listener: ReturnListener | undefined): void {
    if (!current || current.listener !== listener) return;
    current.forgetTheLimit();
    current = null;
    listener.close();
  }

  return {
    async listen() {
      const listener = await parts.listen();
      close(current?.listener);
      swapOwedTo = null;
      const forgetTheLimit = timers.after(WAIT_LIMIT_MILLISECONDS, () => {
        outOfTime = listener;
        close(listener);
      });
      current = { listener, forgetTheLimit };
      return listener.address;
    },

    async ask(address) {
      const details = signInDetails(address);
      const listener = current?.listener;
      if (!details || !listener || details.redirectAddress !== listener.address) {
        throw new Error(MESSAGE_NOT_OUR_SIGN_IN);
      }
      // The wait begins before the browser is opened: someone still signed in is sent back in no
      // time.
      const answered = listener.wait(details.state, WAIT_LIMIT_MILLISECONDS);
      try {
        await parts.openInBrowser(String(address));
      } catch (error) {
        close(listener);
        throw error;
      }
      const waited = await answered;
      const isCurrent = current?.listener === listener;
      close(listener);
      if (waited.kind === 'returned' && isCurrent) {
        swapOwedTo = listener.address;
        parts.showWindow();
        return waited;
      }
      const isOutOfTime = waited.kind === 'timedOut' || outOfTime === listener;
      return { kind: isOutOfTime ? 'timedOut' : 'givenUp' };
    },

    cancel: () => close(current?.listener),

    async post(address, form) {
      if (
        swapOwedTo === null ||
        !isMicrosoftTokenAddress(address) ||
        !isSwapFor(form, swapOwedTo)
      ) {
        throw new Error(MESSAGE_NOT_OUR_SWAP);
      }
      swapOwedTo = null;
      return parts.post(address, form);
    },
  };
}
