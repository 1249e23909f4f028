import type { ReactElement, ReactNode } from 'react';
import { MoreBelow } from '../../kit/index.ts';
import './panel.css';

export type ScrollingRegionProps = {
  /** With a name, it scrolls with the keyboard too, though there is nothing in it to press. */
  label?: string;
  className?: string;
  children: ReactNode;
};

/** What scrolls inside itself: most of a panel, or all that is below a console's head. */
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
