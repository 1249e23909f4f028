import { useSyncExternalStore } from 'react';

/** 799 pixels, unless the browser's text is set larger. */
const NARROW = '(max-width: 49.9375em)';
const WIDE_FROM_PIXELS = 800;

/** A phone's width: one column, and panels become tabs. */
export function useNarrowScreen(): boolean {
  return useSyncExternalStore(whenItChanges, isNarrow);
}

function whenItChanges(listener: () => void): () => void {
  if (!('matchMedia' in window)) return () => {};
  const query = window.matchMedia(NARROW);
  query.addEventListener('change', listener);
  return () => query.removeEventListener('change', listener);
}

function isNarrow(): boolean {
  return 'matchMedia' in window
    ? window.matchMedia(NARROW).matches
    : (window as Window).innerWidth < WIDE_FROM_PIXELS;
}
