/** What the screens remember about this device's broadcasts, even when somebody else signs in. */
import type { DeviceCaptureStatus } from '../../capture/deviceCapture.ts';
import type { QuietTexts } from '../../device/storage/quietTexts.ts';

export type BroadcastMemory = {
  /** Recordings that were stopped on this device. They are never carried on again. */
  stoppedHere: Set<string>;
  /**
   * The last Stop that was asked for. It is kept until the capture has ended or prepares again, as
   * the capture may obey after everybody has given up waiting.
   */
  stopAsked: (StopToShow & { isWaitedFor: boolean }) | null;
  /** Recordings for which the session was checked after vorbels refused to carry them on. */
  sessionCheckedFor: Set<string>;
  /**
   * The meeting whose pause vorbels refused as signed out. One check is enough, so it isn't
   * repeated.
   */
  sessionCheckedForThePauseOf: number | null;
  /**
   * The resume that was asked for before the sign-in. Its times are by the monotonic clock, and
   * `answeredAt` is null until the capture has answered.
   */
  startAskedBeforeSignIn: { recording: string; askedAt: number; answeredAt: number | null } | null;
  /** The capture's refusal of that resume, when it came after the wait was over. */
  refusedAfterTheWait: { recording: string; message: string } | null;
  /** What outlives the page. */
  texts: QuietTexts;
  /** What outlives the page too, but isn't for the browser's other tabs. */
  tab: QuietTexts;
};

/** A Stop that vorbels and the officer have yet to be told of. */
export type StopToShow = Pick<
  DeviceCaptureStatus,
  'phase' | 'meetingId' | 'meetingTitle' | 'council' | 'recording'
> & { pressedAt: number };

export function newBroadcastMemory(texts: QuietTexts, tab: QuietTexts): BroadcastMemory {
  return {
    stoppedHere: new Set(),
    stopAsked: null,
    sessionCheckedFor: new Set(),
    sessionCheckedForThePauseOf: null,
    startAskedBeforeSignIn: null,
    refusedAfterTheWait: null,
    texts,
    tab,
  };
}

export const ANSWERED_WITHIN_MILLISECONDS = 30_000;

/**
 * How long to go on waiting for a resume from before the sign-in. The wait begins again with the
 * capture's answer.
 */
export function millisecondsLeftOfTheWait(
  { askedAt, answeredAt }: NonNullable<BroadcastMemory['startAskedBeforeSignIn']>,
  monotonicNow: number,
): number {
  const since = Math.min(answeredAt ?? askedAt, monotonicNow);
  return Math.max(0, since + ANSWERED_WITHIN_MILLISECONDS - monotonicNow);
}
