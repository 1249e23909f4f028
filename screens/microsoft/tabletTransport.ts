/**
 * Microsoft sign-in on a tablet: the system's browser asks Microsoft, which opens the app again by
 * an address that belongs to the app.
 */
import { SETTINGS } from '../../protocol/settings.ts';
import type { OndravalTablet } from '../device/tablet.ts';
import {
  createAnswerWait,
  type MicrosoftTransport,
  POST_TIMEOUT_MILLISECONDS,
} from './microsoftTransport.ts';

const REDIRECT_ADDRESS = `${SETTINGS.tabletAppId}://auth`;

const answerWait = createAnswerWait();

export function tabletTransport(tablet: OndravalTablet): MicrosoftTransport {
  return {
    leavesThePage: false,
    returnMode: 'query',
    redirectAddress: async () => REDIRECT_ADDRESS,
    async ask(address, state) {
      const answered = answerWait.waitFor((answer) =>
        tablet.onOpenedByAddress((opened) => {
          const returned = queryReturned(opened, state);
          if (returned === null) return;
          if (tablet.platform === 'ios') void tablet.closeBrowser().catch(() => {});
          answer({ kind: 'returned', returned });
        }),
      );
      await tablet.openBrowser(address);
      return answered;
    },
    cancel: async () => answerWait.giveUp(),
    post: (address, form) => tablet.postForm(address, form, POST_TIMEOUT_MILLISECONDS),
  };
}

/** Null for any other address that opened the app. */
function queryReturned(opened: string, state: string): string | null {
  const queryAt = opened.indexOf('?');
  if (queryAt === -1) return null;
  const address = opened.slice(0, queryAt);
  const query = opened.slice(queryAt);
  const isTheReturn = address === REDIRECT_ADDRESS || address === `${REDIRECT_ADDRESS}/`;
  return isTheReturn && new URLSearchParams(query).get('state') === state ? query : null;
}
