import type { ReactElement } from 'react';
import { Button } from '../../kit/index.ts';
import type { BroadcastStep } from '../controller/controllerState.ts';
import { LABEL_CARRY_ON_BROADCASTING, LABEL_THE_MEETING_IS_OVER } from '../words/afterALoss.ts';
import './lost.css';

export type StillGoingOnProps = {
  question: string;
  busy: BroadcastStep | null;
  onCarryOn: () => void;
  onOver: () => void;
};

/**
 * The question whether the meeting is still going on. It is large, as the broadcast depends on it.
 */
export function StillGoingOn({
  question,
  busy,
  onCarryOn,
  onOver,
}: StillGoingOnProps): ReactElement {
  const isCarryingOn = busy === 'carryingOn';
  const isEnding = busy === 'endingLost';
  return (
    <div className="lost">
      <p className="lost__question" role="alert">
        {question}
      </p>
      <div className="pair">
        <Button
          variant="primary"
          size="live"
          isPending={isCarryingOn}
          isDisabled={isEnding}
          onPress={onCarryOn}
        >
          {LABEL_CARRY_ON_BROADCASTING}
        </Button>
        <Button size="live" isPending={isEnding} isDisabled={isCarryingOn} onPress={onOver}>
          {LABEL_THE_MEETING_IS_OVER}
        </Button>
      </div>
    </div>
  );
}
