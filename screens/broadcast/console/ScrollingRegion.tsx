import type { ReactElement, ReactNode } from 'react';
import { MoreBelow } from '../../kit/index.ts';
import './console.css';

/** The part of a panel that scrolls inside it, with the keyboard too. */
export function ScrollingRegion({
  label,
  children,
}: {
  label: string;
  children: ReactNode;
}): ReactElement {
  return (
    <div className="scroll" role="region" aria-label={label} tabIndex={0}>
      {children}
      <MoreBelow />
    </div>
  );
}
