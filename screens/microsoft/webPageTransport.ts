/** A browser's: the page itself goes to Microsoft, and the answer comes with the page loaded afresh. */
import type { MicrosoftOutcome } from '../../protocol/bridge.ts';
import { createHeldAsk, type MicrosoftTransport } from './microsoftTransport.ts';

const POST_TIMEOUT_MILLISECONDS = 20_000;

const held = createHeldAsk();

export const WEB_PAGE_TRANSPORT: MicrosoftTransport = {
  leavesThePage: true,
  returnMode: 'fragment',
  redirectAddress: async () => `${window.location.origin}/`,
  ask(address) {
    const answered = held.hold(untilThePageIsShownAgain);
    window.location.assign(address);
    return answered;
  },
  async cancel() {
    if (!held.isHeld()) return;
    window.stop();
    held.giveUp();
  },
  async post(address, form) {
    const response = await fetch(address, {
      method: 'POST',
      headers: { 'Content-Type': 'application/x-www-form-urlencoded' },
      body: form,
      cache: 'no-store',
      signal: AbortSignal.timeout(POST_TIMEOUT_MILLISECONDS),
    });
    return { status: response.status, body: await response.text() };
  },
};

/** Someone who pressed Back at Microsoft finds this page as it was left. */
function untilThePageIsShownAgain(answer: (outcome: MicrosoftOutcome) => void): () => void {
  const whenShown = ({ persisted }: PageTransitionEvent) => {
    if (persisted) answer({ kind: 'givenUp' });
  };
  window.addEventListener('pageshow', whenShown);
  return () => window.removeEventListener('pageshow', whenShown);
}

/** The answer in the page's address, which is taken out of it: a reload must not bring it again. */
export function takeTheReturn(): string | null {
  const { hash, pathname, search } = window.location;
  const answer = new URLSearchParams(hash.slice(1));
  const isAReturn = answer.has('state') && (answer.has('code') || answer.has('error'));
  if (!isAReturn) return null;
  window.history.replaceState(window.history.state, '', pathname + search);
  return hash;
}
