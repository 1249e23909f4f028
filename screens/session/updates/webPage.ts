/** Keeps a page up to date that comes from a server. */
import { onActive } from '../../device/onActive.ts';
import { realTimers } from '../../../tools/timers.ts';
import { isWebPage } from '../../device/view.ts';
import { pageUpdate, theUpdateIsReady } from '../../kit/updates/holdTheUpdate.ts';
import { createPageUpdateWatch } from './pageUpdateWatch.ts';

const PAGE_ADDRESS = '/index.html';

let isWatching = false;

/** Begins the watch. Only the first call counts. */
export function watchForPageUpdates(): void {
  // A development server updates the page by itself.
  if (import.meta.env.DEV || isWatching || pageUpdate.state().isReady || !isWebPage()) return;
  const scripts = [...document.querySelectorAll('script[type="module"][src]')];
  const ours = scripts.flatMap((script) => script.getAttribute('src') ?? []);
  if (ours.length === 0) return;
  isWatching = true;
  createPageUpdateWatch({
    ours,
    readThePage,
    whenSeen: onActive,
    timers: realTimers,
    now: Date.now,
    onNewer: theUpdateIsReady,
  });
}

async function readThePage(): Promise<string | null> {
  const response = await fetch(PAGE_ADDRESS, { cache: 'no-cache', credentials: 'same-origin' });
  return response.ok ? response.text() : null;
}
