/** How a sign-in reaches Microsoft and comes back, which differs with what the screens run in. */
import type { MicrosoftOutcome, MicrosoftTokenAnswer } from '../../protocol/bridge.ts';

export type MicrosoftTransport = {
  /** The page itself goes to Microsoft, and is loaded afresh with the answer. */
  leavesThePage: boolean;
  returnMode: 'fragment' | 'query';
  /** Where Microsoft is to return to. */
  redirectAddress(): Promise<string>;
  /** One at a time: a new one gives up the one before. */
  ask(address: string, state: string): Promise<MicrosoftOutcome>;
  cancel(): Promise<void>;
  post(address: string, form: string): Promise<MicrosoftTokenAnswer>;
};

/** An answer that is waited for, and given up when another is asked or nobody wants it any more. */
export function createHeldAsk() {
  let giveUpHeld: (() => void) | null = null;
  const giveUp = () => giveUpHeld?.();
  return {
    isHeld: () => giveUpHeld !== null,
    giveUp,
    /** `listen` begins to wait for the answer, and gives what ends that. */
    hold(
      listen: (answer: (outcome: MicrosoftOutcome) => void) => () => void,
    ): Promise<MicrosoftOutcome> {
      giveUp();
      return new Promise((resolve) => {
        const stopListening = listen(answer);
        const giveUpThis = () => answer({ kind: 'givenUp' });
        giveUpHeld = giveUpThis;
        function answer(outcome: MicrosoftOutcome): void {
          if (giveUpHeld === giveUpThis) giveUpHeld = null;
          stopListening();
          resolve(outcome);
        }
      });
    },
  };
}
