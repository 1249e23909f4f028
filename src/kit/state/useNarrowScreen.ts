import { useSyncExternalStore } from 'react';

const NARROW = '(max-width: 799px)';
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
