/** The session that everything on this page shares. */
import {
  forgetStoredSessionToken,
  keepStoredSessionToken,
  readStoredSessionToken,
} from '../../device/storage/sessionTokenStore.ts';
import { keepLastCouncil, readLastCouncil } from '../../device/storage/councils.ts';
import { desktopBridge } from '../../device/desktop.ts';
import { pageUpdate } from '../../kit/updates/holdTheUpdate.ts';
import { onActive } from '../../device/onActive.ts';
import { isTabletApp } from '../../device/tablet.ts';
import { pageMicrosoftSignIn } from '../../microsoft/pageMicrosoftSignIn.ts';
import { pinSessionToken } from '../../vorbels/client/currentSessionToken.ts';
import { type AppSession, createAppSession } from './appSession.ts';
import { SESSION_REQUESTS } from '../../vorbels/account/sessionRequests.ts';
import type { SignInPlace } from './sessionWords.ts';

let session: AppSession | null = null;

export function pageSession(): AppSession {
  session ??= createAppSession({
    place: signInPlace(),
    requests: SESSION_REQUESTS,
    microsoft: pageMicrosoftSignIn(),
    tokens: {
      read: readStoredSessionToken,
      keep: keepStoredSessionToken,
      forget: forgetStoredSessionToken,
    },
    pinToken: pinSessionToken,
    councils: { readLast: readLastCouncil, keepLast: keepLastCouncil },
    now: () => performance.now(),
    isSomethingHeld: () => pageUpdate.state().holds > 0,
    onActive,
  });
  return session;
}

export function signInPlace(): SignInPlace {
  const desktop = desktopBridge();
  if (desktop) return desktop.platform === 'mac' ? 'mac' : 'computer';
  return isTabletApp() ? 'tablet' : 'browser';
}
