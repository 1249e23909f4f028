import type { ReactElement } from 'react';

/** The last child of anything that scrolls: says that more lies below, until it is reached. */
export function MoreBelow(): ReactElement {
  return <div className="more-below" aria-hidden="true" />;
}
