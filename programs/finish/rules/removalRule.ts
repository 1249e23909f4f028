/**
 * When a recording's folder may be removed from the computer. Time alone never removes what could
 * be the only copy: the archive has to hold it, or a person must have taken it off the list.
 */

import { KEPT_FOR_MILLISECONDS } from '../../../protocol/finishProtocol.ts';

/** Times are by the calendar clock, and 0 stands for none. */
export type RemovalFacts = {
  readonly over: boolean;
  readonly joinFailedForGood: boolean;
  readonly sent: boolean;
  readonly notNeeded: boolean;
  readonly held: boolean;
  readonly setAside: boolean;
  /** Parts that nobody confirmed, and that no joined file holds. */
  readonly partsLeftOut: number;
  readonly fromBeforeTheFinishingJob: boolean;
  /** No broadcast made it, and nobody has chosen its meeting. */
  readonly noMeeting: boolean;
  /** When the last of the joined sound was recorded. */
  readonly lastSoundAtClock: number;
  readonly sentAtClock: number;
  readonly recordedAtClock: number;
  readonly nowClock: number;
};

export function mayBeRemoved(facts: RemovalFacts): boolean {
  const { over, fromBeforeTheFinishingJob, setAside, nowClock } = facts;
  const theArchiveHoldsIt = facts.sent || facts.notNeeded;
  const aPieceIsOnlyHere =
    facts.held || facts.partsLeftOut > 0 || facts.joinFailedForGood || facts.noMeeting;
  const startsAtClock =
    Math.max(facts.lastSoundAtClock, facts.sentAtClock) || (setAside ? facts.recordedAtClock : 0);
  const isLongAgo = startsAtClock > 0 && nowClock - startsAtClock >= KEPT_FOR_MILLISECONDS;
  return (
    over &&
    !fromBeforeTheFinishingJob &&
    isLongAgo &&
    (setAside || (theArchiveHoldsIt && !aPieceIsOnlyHere))
  );
}
