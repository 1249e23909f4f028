import { type ReactElement, type ReactNode, useEffect, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { scrollerOf } from './scrollerOf.ts';

/** Of the window's height, so that nobody who scrolls sees it come. */
const COMES_BEFORE = '50%';

export type OnceInViewProps = {
  children: () => ReactNode;
  /** What it is thought to take: its room until it is drawn. */
  height: string;
  /** At the top of the page: it is drawn at once. */
  isFirst: boolean;
};

/** For a part of a long list: it costs nothing until it is scrolled to, or printed. */
export function OnceInView({ children, height, isFirst }: OnceInViewProps): ReactElement {
  const place = useRef<HTMLDivElement>(null);
  const [isReached, setReached] = useState(false);
  const isDrawn = isFirst || isReached;
  useEffect(() => {
    if (isDrawn || place.current === null) return undefined;
    const scroller = scrollerOf(place.current);
    const observer = new IntersectionObserver(
      (entries) => entries.some(({ isIntersecting }) => isIntersecting) && setReached(true),
      { root: scroller === document.scrollingElement ? null : scroller, rootMargin: COMES_BEFORE },
    );
    observer.observe(place.current);
    // What isn't there when the event is over is missing on the paper.
    const drawForPrint = () => flushSync(() => setReached(true));
    window.addEventListener('beforeprint', drawForPrint);
    return () => {
      observer.disconnect();
      window.removeEventListener('beforeprint', drawForPrint);
    };
  }, [isDrawn]);
  return (
    <div ref={place} style={isDrawn ? undefined : { blockSize: height }}>
      {isDrawn && children()}
    </div>
  );
}
