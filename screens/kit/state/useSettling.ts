import { useEffect, useState } from 'react';

const SETTLES_WITHIN_MILLISECONDS = 400;

/**
 * True for a moment after the value has changed. An area that is marked as settling takes no
 * presses, so that a press meant for what was there before can't hit what has replaced it.
 */
export function useSettling(value: unknown): boolean {
  const [settled, setSettled] = useState<unknown>(() => value);
  useEffect(() => {
    const timer = setTimeout(() => setSettled(() => value), SETTLES_WITHIN_MILLISECONDS);
    return () => clearTimeout(timer);
  }, [value]);
  return !Object.is(settled, value);
}

/** True for a moment after the component was first drawn. */
export function useSettlingAtFirst(): boolean {
  const [isDrawn, setDrawn] = useState(false);
  useEffect(() => setDrawn(true), []);
  return useSettling(isDrawn) || !isDrawn;
}

/** The class for such an area: `<div className={settlingClass(isSettling, 'buttons')}>`. */
export function settlingClass(isSettling: boolean, className = ''): string {
  return isSettling ? `${className} settling`.trim() : className;
}
