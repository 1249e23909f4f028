import type { ReactElement, ReactNode } from 'react';
import './frame.css';

/** Keeps the room of something that may still appear. */
export function Reserved({ children }: { children: ReactNode }): ReactElement {
  return (
    <div className="reserved" aria-hidden="true" inert>
      {children}
    </div>
  );
}
