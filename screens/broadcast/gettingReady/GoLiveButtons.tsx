/*
 * Shows the messages and the two buttons that end the preparation, by going live or by cancelling.
 * It decides nothing about whether the meeting may go live: `ready` and `goingLive` bring that,
 * and here it becomes pending and disabled buttons.
 */
import type { ReactElement } from 'react';
import { Button, FormMessage } from '../../kit/index.ts';
import { GETTING_READY_WORDS } from '../words/gettingReady.ts';
import { LABEL_CANCEL_GOING_LIVE, LABEL_GO_LIVE } from '../words/countdown.ts';
import type { GettingReady } from './gettingReady.ts';
import type { GoLivePressState } from './goLivePress.ts';
import './goLive.css';

export type GoLiveButtonsProps = {
  ready: GettingReady;
  goingLive: GoLivePressState & { press: () => void };
  /** Why the last press failed. */
  problem: string | null;
  /** True while the other system has sent nothing yet. */
  isNothingArriving: boolean;
  onCancel: () => void;
};

export function GoLiveButtons(props: GoLiveButtonsProps): ReactElement {
  const { ready, goingLive, problem, isNothingArriving, onCancel } = props;
  const { busy, isGoLiveOffered, isTestUnderWay } = ready;
  // Pending covers the time from the press until the start is over. The go-live button isn't
  // disabled in that time even if isGoLiveOffered turns false, so it shows as pending. Cancel
  // stays usable while only the press is pending, and is disabled once busy is 'starting' or
  // 'handingOver'.
  const isStarting = busy === 'starting' || goingLive.isPending;
  return (
    <>
      {/* Messages are above the buttons, which stay in place at the foot. */}
      <FormMessage message={problem} />
      <FormMessage message={goingLive.message} />
      {isNothingArriving && <p className="small">{GETTING_READY_WORDS.nothingArrivingYet}</p>}
      <div className="go">
        <Button
          variant="primary"
          size="live"
          isPending={isStarting}
          isDisabled={!isGoLiveOffered && !isStarting}
          onPress={goingLive.press}
        >
          {LABEL_GO_LIVE}
        </Button>
        <Button
          size="live"
          isPending={busy === 'cancelling'}
          isDisabled={busy === 'starting' || busy === 'handingOver'}
          onPress={onCancel}
        >
          {LABEL_CANCEL_GOING_LIVE}
        </Button>
      </div>
      {isTestUnderWay && <p className="small">{GETTING_READY_WORDS.afterTheTest}</p>}
    </>
  );
}
