/** What the capture was asked to do, and has yet to do. */
import type { StatusWaiter } from '../steps/statusWaiter.ts';

type Written = {
  /** True when the capture was asked to end, so that its end isn't shown as a failure. */
  endExpected: boolean;
  /** True when the capture has accepted a Stop but isn't idle yet. */
  stopTaken: boolean;
  waiter: StatusWaiter | null;
};

export type AskedOfTheCapture = Readonly<Written>;

export function nothingAskedYet(): AskedOfTheCapture {
  return { endExpected: false, stopTaken: false, waiter: null };
}

export function expectItsEnd(asked: Written, isExpected: boolean): void {
  asked.endExpected = isExpected;
}

/** `isTaken` is false again once the capture has ended, or nobody waits for it any more. */
export function noteWhetherAStopIsTaken(asked: Written, isTaken: boolean): void {
  asked.stopTaken = isTaken;
}

export function letItWait(asked: Written, waiter: StatusWaiter): void {
  asked.waiter = waiter;
}

/** A newer wait stays. */
export function theWaitIsOver(asked: Written, waiter: StatusWaiter): void {
  if (asked.waiter === waiter) asked.waiter = null;
}
