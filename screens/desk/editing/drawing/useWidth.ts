import { useLayoutEffect, useRef, useState, type RefObject } from 'react';

/** The element's width in pixels, and again whenever it changes; 0 before it is laid out. */
export function useWidth<Watched extends Element>(): [RefObject<Watched | null>, number] {
  const watched = useRef<Watched>(null);
  const [width, setWidth] = useState(0);
  useLayoutEffect(() => {
    const element = watched.current;
    if (element === null) return undefined;
    const measure = () => setWidth(element.getBoundingClientRect().width);
    const observer = new ResizeObserver(measure);
    observer.observe(element);
    measure();
    return () => observer.disconnect();
  }, []);
  return [watched, width];
}
