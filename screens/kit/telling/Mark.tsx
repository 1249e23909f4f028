import type { ReactElement } from 'react';
import './telling.css';

/** Beside words that say the same. "none" keeps its place. */
export function Mark({ mark }: { mark: 'tick' | 'warning' | 'waiting' | 'none' }): ReactElement {
  return <span className="mark" data-mark={mark} aria-hidden="true" />;
}
