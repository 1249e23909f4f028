import { useSyncExternalStore } from 'react';

/** 799 pixels, unless the browser's text is set larger. */
const NARROW = '(max-width: 49.9375em)';
const WIDE_FROM_PIXELS = 800;

let query: MediaQueryList | null = null;

/** A phone's width: one column, and panels become tabs. */
export function useNarrowScreen(): boolean {
  return useSyncExternalStore(whenItChanges, isNarrow);
}

const listeners = new Set<() => void>();

/** All are told by one event: a page drawn half in one form and half in the other would lose a question. */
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
