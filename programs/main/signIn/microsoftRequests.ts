/** Answers the screens' requests for a sign-in with Microsoft. */
import { DESKTOP_CHANNELS, type MicrosoftTokenAnswer } from '../../../protocol/bridge.ts';
import type { AnswerRequests, AppWindow, DesktopRuntime } from '../runtime/desktopRuntime.ts';
import { listenForReturn } from './microsoftReturn.ts';
import { createMicrosoftSignIn } from './microsoftSignIn.ts';

export type MicrosoftRequestsParts = {
  readonly answer: AnswerRequests;
  readonly runtime: Pick<DesktopRuntime, 'computer' | 'fetch' | 'openInTheBrowser'>;
  readonly showWindow: () => void;
  readonly appWindow: () => AppWindow | null;
};

/** As long as the screens allow the same request in a browser. */
const MICROSOFT_REQUEST_TIMEOUT_MILLISECONDS = 20_000;

export function answerMicrosoftRequests(parts: MicrosoftRequestsParts): void {
  const { answer, runtime } = parts;

  async function post(address: string, form: string): Promise<MicrosoftTokenAnswer> {
    const response = await runtime.fetch(address, {
      method: 'POST',
      headers: { 'Content-Type': 'application/x-www-form-urlencoded' },
      body: form,
      redirect: 'error',
      signal: AbortSignal.timeout(MICROSOFT_REQUEST_TIMEOUT_MILLISECONDS),
    });
    return { status: response.status, body: await response.text() };
  }

  const signIn = createMicrosoftSignIn({
    listen: () => listenForReturn(),
    openInBrowser: runtime.openInTheBrowser,
    post,
    showWindow() {
      parts.showWindow();
      const window = parts.appWindow();
      if (window && runtime.computer.platform === 'win32') bringOverTheBrowser(window);
    },
  });
  answer(DESKTOP_CHANNELS.listenForMicrosoft, () => signIn.listen());
  answer(DESKTOP_CHANNELS.askMicrosoft, (_sender, address) => signIn.ask(address));
  answer(DESKTOP_CHANNELS.cancelMicrosoft, () => signIn.cancel());
  answer(DESKTOP_CHANNELS.postToMicrosoft, (_sender, address, form) => signIn.post(address, form));
}

/**
 * Windows lets nobody but the application just used come to the front, which here is the browser. A
 * window put on top and taken off again shows over it, with the keyboard or without.
 */
function bringOverTheBrowser(window: AppWindow): void {
  window.keepOnTop(true);
  window.show();
  window.focus();
  window.keepOnTop(false);
}
