/**
 * How a sign-in reaches Microsoft and comes back. A computer, a tablet and a browser each do it
 * differently.
 */
import type { MicrosoftOutcome, MicrosoftTokenAnswer } from '../../protocol/bridge.ts';

export type MicrosoftTransport = {
  /** The page itself goes to Microsoft, and is loaded afresh with the answer. */
  leavesThePage: boolean;
  returnMode: 'fragment' | 'query';
  /** The address to which Microsoft sends the browser back. */
  redirectAddress(): Promise<string>;
  /** Asks Microsoft, and gives its answer. A new sign-in gives up the one before. */
  ask(address: string, state: string): Promise<MicrosoftOutcome>;
  cancel(): Promise<void>;
  post(address: string, form: string): Promise<MicrosoftTokenAnswer>;
};

/** How long a page or a tablet waits for Microsoft's answer to a post. */
export const POST_TIMEOUT_MILLISECONDS = 20_000;

/**
 * Waits for one answer at a time, until it comes, another is asked for, or nobody wants it any
 * more.
 */
export function createAnswerWait() {
  let giveUpTheWait: (() => void) | null = null;
  const giveUp = () => giveUpTheWait?.();
  return {
    isWaiting: () => giveUpTheWait !== null,
    giveUp,
    /** `listen` begins to wait for the answer, and gives the function that ends the wait. */
    waitFor(
      listen: (answer: (outcome: MicrosoftOutcome) => void) => () => void,
    ): Promise<MicrosoftOutcome> {
      giveUp();
      return new Promise((resolve) => {
        const stopListening = listen(answer);
        const giveUpThis = () => answer({ kind: 'givenUp' });
        giveUpTheWait = giveUpThis;
        function answer(outcome: MicrosoftOutcome): void {
          if (giveUpTheWait === giveUpThis) giveUpTheWait = null;
          stopListening();
          resolve(outcome);
        }
      });
    },
  };
}
