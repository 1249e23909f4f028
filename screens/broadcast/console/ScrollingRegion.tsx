import type { ReactElement, ReactNode } from 'react';
import { MoreBelow } from '../../kit/index.ts';
import './panel.css';

export type ScrollingRegionProps = {
  /**
   * With a label, the region can be scrolled with the keyboard even if nothing in it can be
   * pressed.
   */
  label?: string;
  className?: string;
  children: ReactNode;
};

/** A part of the screen that scrolls by itself. */
export function ScrollingRegion(props: ScrollingRegionProps): ReactElement {
  const { label, className, children } = props;
  return (
    <div
      className={['scroll', className].filter(Boolean).join(' ')}
      {...(label && { role: 'region', 'aria-label': label, tabIndex: 0 })}
    >
      {children}
      <MoreBelow />
    </div>
  );
}
