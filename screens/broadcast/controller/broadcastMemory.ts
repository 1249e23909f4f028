/** What the screens remember of broadcasts on this device, whoever is signed in. */
import type { DeviceCaptureStatus } from '../../capture/deviceCapture.ts';

export type BroadcastMemory = {
  /** Recordings stopped on this device: they are never carried on again. */
  stoppedHere: Set<string>;
  /** Their recordings are not carried on either: a controller may follow the one that waits. */
  stopsWaitedFor: Set<StopToShow>;
  /** Until the capture has ended, or is to prepare again: it may obey when nobody waits any more. */
  stopAsked: StopToShow | null;
  /** Those for which a lost session was told while carrying on. */
  sessionCheckedFor: Set<string>;
  /** The meeting whose pause vorbels refused as signed out: once the session is checked, it is good. */
  sessionCheckedForThePauseOf: number | null;
  /** By the monotonic clock; `answeredAt` is null until the capture answered. */
  startAskedBeforeSignIn: { recording: string; askedAt: number; answeredAt: number | null } | null;
  /** The capture refused such a start after the wait for it had ended. */
  refusedAfterTheWait: { recording: string; message: string } | null;
};

/** A Stop that is still to be told to vorbels and shown. */
export type StopToShow = Pick<
  DeviceCaptureStatus,
  'phase' | 'meetingId' | 'meetingTitle' | 'council' | 'recording'
>;

export function newBroadcastMemory(): BroadcastMemory {
  return {
    stoppedHere: new Set(),
    stopsWaitedFor: new Set(),
    stopAsked: null,
    sessionCheckedFor: new Set(),
    sessionCheckedForThePauseOf: null,
    startAskedBeforeSignIn: null,
    refusedAfterTheWait: null,
  };
}

export const ANSWERED_WITHIN_MILLISECONDS = 30_000;

/** Of an ask before the sign-in: from its answer, or from the ask while there is none. */
export function millisecondsLeftOfTheWait(
  { askedAt, answeredAt }: NonNullable<BroadcastMemory['startAskedBeforeSignIn']>,
  monotonicNow: number,
): number {
  const since = Math.min(answeredAt ?? askedAt, monotonicNow);
  return Math.max(0, since + ANSWERED_WITHIN_MILLISECONDS - monotonicNow);
}
