import { type ReactElement, type ReactNode, useEffect, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { scrollerOf } from './scrollerOf.ts';

/**
 * How far outside the window a part is already drawn, so that nobody sees it appear while
 * scrolling.
 */
const COMES_BEFORE = '50%';

export type OnceInViewProps = {
  children: () => ReactNode;
  /** The height that the part is expected to have. This room is kept until the part is drawn. */
  height: string;
  /** True for the part at the top of the page, which is drawn at once. */
  isFirst: boolean;
};

/** A part of a long list that is drawn only once it is scrolled to, or printed. */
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
    // Everything must be drawn before the event ends, or it will be missing on the paper.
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
