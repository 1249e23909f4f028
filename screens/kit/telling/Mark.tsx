import type { ReactElement } from 'react';
import './telling.css';

/** A sign beside words that say the same. "none" keeps the room for one. */
export function Mark({ mark }: { mark: 'tick' | 'warning' | 'waiting' | 'none' }): ReactElement {
  return <span className="mark" data-mark={mark} aria-hidden="true" />;
}
