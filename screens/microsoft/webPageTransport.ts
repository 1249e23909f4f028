/**
 * Microsoft sign-in in a browser: the page itself goes to Microsoft, and is loaded again with the
 * answer.
 */
import type { MicrosoftOutcome } from '../../protocol/bridge.ts';
import {
  createAnswerWait,
  type MicrosoftTransport,
  POST_TIMEOUT_MILLISECONDS,
} from './microsoftTransport.ts';

const answerWait = createAnswerWait();

export const WEB_PAGE_TRANSPORT: MicrosoftTransport = {
  leavesThePage: true,
  returnMode: 'fragment',
  redirectAddress: async () => `${window.location.origin}/`,
  ask(address) {
    const answered = answerWait.waitFor(untilThePageIsShownAgain);
    window.location.assign(address);
    return answered;
  },
  async cancel() {
    if (!answerWait.isWaiting()) return;
    window.stop();
    answerWait.giveUp();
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

/**
 * Who presses Back at Microsoft comes back to this page as it was left, and has given up the
 * sign-in.
 */
function untilThePageIsShownAgain(answer: (outcome: MicrosoftOutcome) => void): () => void {
  const whenShown = ({ persisted }: PageTransitionEvent) => {
    if (persisted) answer({ kind: 'givenUp' });
  };
  window.addEventListener('pageshow', whenShown);
  return () => window.removeEventListener('pageshow', whenShown);
}

/** Takes the answer out of the page's address, so that a reload doesn't bring it again. */
export function takeTheReturn(): string | null {
  const { hash, pathname, search } = window.location;
  const answer = new URLSearchParams(hash.slice(1));
  const isAReturn = answer.has('state') && (answer.has('code') || answer.has('error'));
  if (!isAReturn) return null;
  window.history.replaceState(window.history.state, '', pathname + search);
  return hash;
}
