import type { ReactElement, ReactNode } from 'react';
import './frame.css';

/** The room that these would take, while it isn't known whether they come. */
export function Reserved({ children }: { children: ReactNode }): ReactElement {
  return (
    <div className="reserved" aria-hidden="true" inert>
      {children}
    </div>
  );
}
