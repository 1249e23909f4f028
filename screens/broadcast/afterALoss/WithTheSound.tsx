import type { ReactElement, ReactNode } from 'react';
import { MoreBelow } from '../../kit/index.ts';

/** What the officer is to decide, with the room's sound beside it. */
export function WithTheSound({
  children,
  sound,
}: {
  children: ReactNode;
  sound: ReactNode;
}): ReactElement {
  return (
    <div className="panels">
      <div className="panel panel--wide">
        <div className="scroll">
          {children}
          <MoreBelow />
        </div>
      </div>
      {sound}
    </div>
  );
}
