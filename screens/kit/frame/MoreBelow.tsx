import type { ReactElement } from 'react';

/**
 * The last child of everything that scrolls. It shows that there is more below, until people have
 * scrolled there.
 */
export function MoreBelow(): ReactElement {
  return <div className="more-below" aria-hidden="true" />;
}
