/** Judges from its stream whether a meeting from another system is on air. */
import type { OnAirJudgement } from '../../../protocol/captureProtocol.ts';
import type { StreamHealth } from '../../vorbels/broadcasts/streamHealth.ts';

export type OnAirFacts = {
  /** True while vorbels still has the meeting live. */
  stillLive: boolean;
  /** The stream's last report. Null if that is too old. */
  answer: StreamHealth | null;
  millisecondsSinceGoLive: number;
};

/** After Go live, the sound takes a moment to arrive. */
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
