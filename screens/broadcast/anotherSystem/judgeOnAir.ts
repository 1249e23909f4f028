/** Whether a meeting whose sound comes from another system is on air, by what its stream says. */
import type { OnAirJudgement } from '../../../protocol/captureProtocol.ts';
import type { StreamHealth } from '../../vorbels/broadcasts/streamHealth.ts';

export type OnAirFacts = {
  /** vorbels still shows the meeting as live. */
  stillLive: boolean;
  /** Null once the last one is old. */
  answer: StreamHealth | null;
  millisecondsSinceGoLive: number;
};

/** The sound takes a moment to come through. */
export const GO_LIVE_GRACE_MILLISECONDS = 20_000;

export function judgeOnAirFromTheStream(facts: OnAirFacts): OnAirJudgement {
  if (!facts.stillLive) return 'noLongerLive';
  const isStarting = facts.millisecondsSinceGoLive <= GO_LIVE_GRACE_MILLISECONDS;
  const notKnown = isStarting ? 'starting' : 'notConfirmed';
  const { answer } = facts;
  if (answer === null || answer.bytesInRate === null) return notKnown;
  if (answer.bytesInRate === 0) return isStarting ? 'starting' : 'notReaching';
  if (answer.pushConnected === false) return isStarting ? 'starting' : 'notReachingListeners';
  return answer.state === 'live' ? 'onAir' : notKnown;
}
