/** What kind of page this is, and where it may lead. */
import { desktopBridge } from './desktop.ts';
import { isTabletApp, tabletBridge } from './tablet.ts';

export const TEAMS_VIEW = 'teams';

export function isTeamsView(): boolean {
  return new URLSearchParams(window.location.search).get('view') === TEAMS_VIEW;
}

/** True in a browser, where a reload brings the newest version of the page. */
export function isWebPage(): boolean {
  return desktopBridge() === null && !isTabletApp();
}

/** True in the desktop application's own window if its bridge did not load. */
export function isAppPageWithoutBridge(): boolean {
  return window.location.protocol === 'app:' && desktopBridge() === null;
}

export function reloadThePage(): void {
  window.location.reload();
}

/**
 * Opens a page outside the application. A browser may refuse, so the page offers a link to the same
 * address too.
 */
export function openInBrowser(address: string): void {
  const tablet = tabletBridge();
  if (tablet) tablet.openBrowser(address).catch(() => {});
  else window.open(address, '_blank', 'noopener');
}
