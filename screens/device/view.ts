/** What kind of page this is, and where it may lead. */
import { desktopBridge } from './desktop.ts';
import { isTabletApp, tabletBridge } from './tablet.ts';

export const TEAMS_VIEW = 'teams';

export function isTeamsView(): boolean {
  return new URLSearchParams(window.location.search).get('view') === TEAMS_VIEW;
}

/** A browser's: its server gives it, and a reload brings it up to date. */
export function isWebPage(): boolean {
  return desktopBridge() === null && !isTabletApp();
}

/** The desktop application's own window, whose bridge did not load. */
export function isAppPageWithoutBridge(): boolean {
  return window.location.protocol === 'app:' && desktopBridge() === null;
}

export function reloadThePage(): void {
  window.location.reload();
}

/** Outside the application. A browser may refuse, so the page offers a link to the same address too. */
export function openInBrowser(address: string): void {
  const tablet = tabletBridge();
  if (tablet) tablet.openBrowser(address).catch(() => {});
  else window.open(address, '_blank', 'noopener');
}
