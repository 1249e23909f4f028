import { useEffect, useState } from 'react';

const SETTLES_WITHIN_MILLISECONDS = 400;

/**
 * Yes for a moment after the value changed. An area marked as settling takes no presses, so that one
 * meant for what was shown before can't land on what has just replaced it.
 */
export function useSettling(value: unknown): boolean {
  const [settled, setSettled] = useState<unknown>(() => value);
  useEffect(() => {
    const timer = setTimeout(() => setSettled(() => value), SETTLES_WITHIN_MILLISECONDS);
    return () => clearTimeout(timer);
  }, [value]);
  return !Object.is(settled, value);
}

/** Yes for a moment after the component was first drawn. */
export function useSettlingAtFirst(): boolean {
  const [isDrawn, setDrawn] = useState(false);
  useEffect(() => setDrawn(true), []);
  return useSettling(isDrawn) || !isDrawn;
}

/** To be put on the area: `<div className={settlingClass(isSettling, 'buttons')}>`. */
export function settlingClass(isSettling: boolean, className = ''): string {
  return isSettling ? `${className} settling`.trim() : className;
}
