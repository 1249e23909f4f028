/** What the capture has seen go wrong since the meeting last went live: the recording's evidence. */
import type { OnAirJudgement } from '../../../../protocol/captureProtocol.ts';

type Written = {
  atMonotonicMilliseconds: number;
  framesNotSentBefore: number | null;
  linkLosses: number;
  timesVorbelsDroppedTheMeeting: number;
  wentOnAir: boolean;
  timesNotReachingAfterOnAir: number;
  onAirLeft: { readonly judgement: OnAirJudgement; readonly secondsLive: number }[];
};

export type SeenSinceGoingLive = Readonly<Written>;

export function nothingSeenYet(): SeenSinceGoingLive {
  return {
    atMonotonicMilliseconds: 0,
    framesNotSentBefore: null,
    linkLosses: 0,
    timesVorbelsDroppedTheMeeting: 0,
    wentOnAir: false,
    timesNotReachingAfterOnAir: 0,
    onAirLeft: [],
  };
}

export function lookAnew(
  seen: Written,
  from: Pick<Written, 'atMonotonicMilliseconds' | 'framesNotSentBefore'>,
): void {
  Object.assign(seen, nothingSeenYet(), from);
}

export function seeALossOfTheLink(seen: Written): void {
  seen.linkLosses += 1;
}

export function seeVorbelsDropTheMeeting(seen: Written): void {
  seen.timesVorbelsDroppedTheMeeting += 1;
}

export function seeOnAirChange(
  seen: Written,
  before: OnAirJudgement | null,
  judgement: OnAirJudgement,
  secondsLive: number,
): void {
  if (before === 'onAir') seen.onAirLeft.push({ judgement, secondsLive });
  // Only vorbels saying that nothing arrives counts, never an answer that is merely late.
  const nothingArrives = judgement === 'notReaching' || judgement === 'notReachingListeners';
  if (seen.wentOnAir && nothingArrives) seen.timesNotReachingAfterOnAir += 1;
  if (judgement === 'onAir') seen.wentOnAir = true;
}
