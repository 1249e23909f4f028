import type { ReactElement, ReactNode } from 'react';
import { FormMessage } from '../../kit/index.ts';
import { PinnedFoot } from '../gettingReady/PinnedFoot.tsx';

/** On a phone, in the same place for as long as the meeting is on air. */
export function PinnedStop({
  stop,
  problem,
}: {
  stop: ReactNode;
  problem: string | null;
}): ReactElement {
  return (
    <PinnedFoot>
      {/* What is said grows upwards, away from the button. */}
      <FormMessage message={problem} />
      {stop}
    </PinnedFoot>
  );
}
