import { useSyncExternalStore } from 'react';

/** This is 799 pixels, or 511 high, unless the browser's text is set larger. */
const NARROW = '(max-width: 49.9375em), (max-height: 31.9375em)';
const WIDE_FROM_PIXELS = 800;

let query: MediaQueryList | null = null;

/** True at a phone's size, however it is held: there is one column, and panels become tabs. */
export function useNarrowScreen(): boolean {
  return useSyncExternalStore(whenItChanges, isNarrow);
}

const listeners = new Set<() => void>();

/**
 * Tells all components in one event. If half the page were drawn wide and half narrow, an open
 * question could be lost.
 */
function tellThemAll(): void {
  for (const listener of listeners) listener();
}

function whenItChanges(listener: () => void): () => void {
  if (!('matchMedia' in window)) return () => {};
  query ??= window.matchMedia(NARROW);
  query.addEventListener('change', tellThemAll);
  listeners.add(listener);
  return () => void listeners.delete(listener);
}

function isNarrow(): boolean {
  return 'matchMedia' in window
    ? window.matchMedia(NARROW).matches
    : (window as Window).innerWidth < WIDE_FROM_PIXELS;
}
