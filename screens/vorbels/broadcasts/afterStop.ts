/** What vorbels saw of the stream after a stop. */

export type AfterStop = {
  stoppedAt: string | null;
  checkedAt: string | null;
  /** Whether sound still arrives. */
  arriving: boolean | null;
};

/** How far vorbels's clock and this device's may be apart. */
const STOP_SEEN_EARLIER_AT_MOST_MILLISECONDS = 300_000;

/**
 * Whether this is about the stop made here, and not about an earlier one. `startedAtMs` is when
 * vorbels started the broadcast, where that is known.
 */
export function afterStopIsForThisStop(
  { stoppedAt }: AfterStop,
  startedAtMs: number | null,
  stoppedHereAtClock: number,
): boolean {
  const stopped = Date.parse(stoppedAt ?? '');
  if (Number.isNaN(stopped)) return false;
  return stopped >= (startedAtMs ?? stoppedHereAtClock - STOP_SEEN_EARLIER_AT_MOST_MILLISECONDS);
}

export function afterStopSaysNothingArriving(afterStop: AfterStop | null): boolean {
  return afterStop !== null && afterStop.arriving === false && afterStop.checkedAt !== null;
}
