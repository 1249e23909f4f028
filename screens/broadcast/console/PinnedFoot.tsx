/*
 * Measures the footer and writes its height to a CSS variable on the root element, where any style
 * sheet can read it. This lasts only while the footer is mounted.
 */
import { type ReactElement, type ReactNode, useLayoutEffect, useRef } from 'react';
import './pinnedFoot.css';

const HEIGHT = '--pinned-foot-height';

/**
 * Holds a phone's buttons that begin or end a broadcast. Everything that scrolls leaves room for
 * them.
 */
export function PinnedFoot({ children }: { children: ReactNode }): ReactElement {
  const foot = useRef<HTMLElement>(null);
  useLayoutEffect(() => {
    const { style } = document.documentElement;
    const measure = () => {
      const height = foot.current?.offsetHeight ?? 0;
      // A height of 0, as when the footer isn't laid out, leaves the last measured value in place.
      if (height > 0) style.setProperty(HEIGHT, `${height}px`);
    };
    measure();
    // Without `ResizeObserver`, the height is measured just once, on mounting.
    const watch = 'ResizeObserver' in window ? new ResizeObserver(measure) : null;
    if (foot.current) watch?.observe(foot.current);
    return () => {
      watch?.disconnect();
      style.removeProperty(HEIGHT);
    };
  }, []);
  return (
    <footer ref={foot} className="pinned-foot">
      {children}
    </footer>
  );
}
