/** What the window shows when the screens can't be: a small page of its own, with nothing of theirs in it. */
import { APP_START_ADDRESS } from './appProtocol.ts';
import { plainPage } from './plainPage.ts';

export type ProblemPage = { readonly message: string; readonly offersTheScreensAgain: boolean };

const PROBLEM_HEADING = 'Ondraval has stopped';
const TRY_THE_GRAPHICAL_INTERFACE_AGAIN = 'Try the graphical interface again';

export const BRIDGE_FAILED_PAGE: ProblemPage = {
  message:
    'Ondraval did not start properly. Quit it and open it again. If this keeps happening, reinstall it or contact your IT team.',
  offersTheScreensAgain: false,
};
const KEEPS_CRASHING_PAGE: ProblemPage = {
  message:
    'Ondraval stopped several times in a minute. Quit it and open it again. If this keeps happening, contact your IT team.',
  offersTheScreensAgain: false,
};
const KEEPS_CRASHING_DURING_A_BROADCAST_PAGE: ProblemPage = {
  message:
    'The Ondraval graphical interface stopped several times in a minute. The broadcast is still running: it does not run in the graphical interface. Try the graphical interface again. If it keeps stopping, call support.',
  offersTheScreensAgain: true,
};

export function keepsCrashingPage(broadcastUnderWay: boolean): ProblemPage {
  return broadcastUnderWay ? KEEPS_CRASHING_DURING_A_BROADCAST_PAGE : KEEPS_CRASHING_PAGE;
}

export function problemPageAddress({ message, offersTheScreensAgain }: ProblemPage): string {
  const link = `<a href="${APP_START_ADDRESS}">${TRY_THE_GRAPHICAL_INTERFACE_AGAIN}</a>`;
  const page = plainPage(PROBLEM_HEADING, message, ...(offersTheScreensAgain ? [link] : []));
  return `data:text/html;charset=utf-8,${encodeURIComponent(page)}`;
}
