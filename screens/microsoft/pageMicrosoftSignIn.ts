/** The Microsoft sign-in that fits what this page runs in. */
import { desktopBridge } from '../device/desktop.ts';
import { tabletBridge } from '../device/tablet.ts';
import { desktopTransport } from './desktopTransport.ts';
import { type MicrosoftSignIn, createMicrosoftSignIn } from './microsoftSignIn.ts';
import type { MicrosoftTransport } from './microsoftTransport.ts';
import { microsoftTenant } from './registration.ts';
import { tabletTransport } from './tabletTransport.ts';
import { WEB_PAGE_TRANSPORT, takeTheReturn } from './webPageTransport.ts';

export function pageMicrosoftSignIn(): MicrosoftSignIn {
  return createMicrosoftSignIn({
    transport: transportHere(),
    tenant: microsoftTenant,
    now: Date.now,
    tabStorage: () => window.sessionStorage,
    takeReturnedText: takeTheReturn,
  });
}

function transportHere(): MicrosoftTransport {
  const desktop = desktopBridge();
  if (desktop) return desktopTransport(desktop);
  const tablet = tabletBridge();
  return tablet ? tabletTransport(tablet) : WEB_PAGE_TRANSPORT;
}
