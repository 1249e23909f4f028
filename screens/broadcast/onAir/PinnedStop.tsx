import type { ReactElement, ReactNode } from 'react';
import { PinnedFoot } from '../gettingReady/PinnedFoot.tsx';

export type PinnedStopProps = {
  stop: ReactNode;
  /** What is told meanwhile: it grows upwards, away from the button. */
  children: ReactNode;
};

/** On a phone, in the same place for as long as the meeting is on air. */
export function PinnedStop({ stop, children }: PinnedStopProps): ReactElement {
  return (
    <PinnedFoot>
      {children}
      {stop}
    </PinnedFoot>
  );
}
