/** What kind of page this is. */
import { desktopBridge } from './desktop.ts';

const TEAMS_VIEW = 'teams';

export function isTeamsView(): boolean {
  return new URLSearchParams(window.location.search).get('view') === TEAMS_VIEW;
}

/** The desktop application's own window, whose bridge did not load. */
export function isAppPageWithoutBridge(): boolean {
  return window.location.protocol === 'app:' && desktopBridge() === null;
}
