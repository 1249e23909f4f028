import type { ReactElement, ReactNode } from 'react';
import './telling.css';

/** One line that says what is going on. It keeps its height while it is empty. */
export function Status({ children }: { children?: ReactNode }): ReactElement {
  return (
    <p className="status" role="status">
      {children}
    </p>
  );
}
