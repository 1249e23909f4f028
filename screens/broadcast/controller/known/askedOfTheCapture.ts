/** What was asked of the capture, and is still to come of it. */
import type { StopToShow } from '../broadcastMemory.ts';
import type { StatusWaiter } from '../steps/statusWaiter.ts';

type Written = {
  /** Its end is no surprise. */
  endExpected: boolean;
  /** A Stop was taken by the capture, which isn't idle yet. */
  stopTaken: boolean;
  /** Once no step runs. */
  stopToShow: StopToShow | null;
  waiter: StatusWaiter | null;
};

export type AskedOfTheCapture = Readonly<Written>;

export function nothingAskedYet(): AskedOfTheCapture {
  return { endExpected: false, stopTaken: false, stopToShow: null, waiter: null };
}

/** Asked for here, so that it is no surprise. */
export function expectItsEnd(asked: Written, isExpected: boolean): void {
  asked.endExpected = isExpected;
}

/** No longer so once the capture has ended, or isn't waited for any more. */
export function noteWhetherAStopIsTaken(asked: Written, isTaken: boolean): void {
  asked.stopTaken = isTaken;
}

/** Once no step runs; null when the Stop is being shown. */
export function showTheStopLater(asked: Written, stopped: StopToShow | null): void {
  asked.stopToShow = stopped;
}

export function letItWait(asked: Written, waiter: StatusWaiter): void {
  asked.waiter = waiter;
}

/** Unless another waits by now. */
export function theWaitIsOver(asked: Written, waiter: StatusWaiter): void {
  if (asked.waiter === waiter) asked.waiter = null;
}
