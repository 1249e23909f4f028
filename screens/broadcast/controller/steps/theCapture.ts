/** Asks this device's capture to stop, and waits for it to end. */
import type { StopAskedFrom } from '../../../../protocol/captureProtocol.ts';
import { type DeviceCaptureStatus, stopAsAnswered } from '../../../capture/deviceCapture.ts';
import { MESSAGE_COULD_NOT_STOP } from '../../words/stopping.ts';
import type { StopToShow } from '../broadcastMemory.ts';
import type { Controller } from '../controller.ts';
import {
  expectItsEnd,
  letItWait,
  noteWhetherAStopIsTaken,
  theWaitIsOver,
} from '../known/askedOfTheCapture.ts';
import { OfficerRefusal } from '../failures.ts';
import { theStopOwed } from '../owedStop.ts';
import { createStatusWaiter, type StatusWaiter } from './statusWaiter.ts';

const IDLE_WITHIN_MILLISECONDS = 3000;

export type HowToStop = { leaveOutTheUnconfirmed?: boolean; askedFrom?: StopAskedFrom };

export async function stopTheCapture(
  controller: Controller,
  { leaveOutTheUnconfirmed = false, askedFrom = 'broadcastPage' }: HowToStop = {},
): Promise<void> {
  const { known, parts } = controller;
  const stopped = { ...whatIsStopped(controller, known.status), isWaitedFor: true };
  expectItsEnd(known.asked, !isIdle(known.status));
  parts.memory.stopAsked = stopped;
  try {
    const { capture } = parts;
    if (capture) await stopAsAnswered(capture, known.status, leaveOutTheUnconfirmed, askedFrom);
  } catch {
    // The answer may be lost although the capture has the Stop.
    if (!isIdle(known.status)) {
      expectItsEnd(known.asked, false);
      throw new OfficerRefusal(MESSAGE_COULD_NOT_STOP);
    }
  } finally {
    stopped.isWaitedFor = false;
  }
  if (stopped.recording !== null) parts.memory.stoppedHere.add(stopped.recording);
}

/** The capture has accepted the Stop, but may take a moment to end. */
export function theStopIsTaken({ known, changed }: Controller): void {
  noteWhetherAStopIsTaken(known.asked, !isIdle(known.status));
  changed();
}

export function whatIsStopped(controller: Controller, status: DeviceCaptureStatus): StopToShow {
  const { phase, meetingId, meetingTitle, council, recording } = status;
  // A browser's Stop may have been pressed before the page was loaded again.
  const isPressed = status.toSendAfterTheStopSeconds !== undefined;
  const pressedAt = (isPressed && theStopOwed(controller)?.pressedAt) || controller.parts.now();
  return { phase, meetingId, meetingTitle, council, recording, pressedAt };
}

/** Gives false if the capture takes too long to end. */
export async function becomesIdle(controller: Controller): Promise<boolean> {
  if (isIdle(controller.known.status)) return true;
  const shown = await withWaiter(controller, isIdle, (waiter) =>
    waiter.within(IDLE_WITHIN_MILLISECONDS),
  );
  return shown !== null;
}

/** Offers each status of the capture to the step's waiter until the work is done. */
export async function withWaiter<Value>(
  { known, parts }: Controller,
  accepts: (status: DeviceCaptureStatus) => boolean,
  work: (waiter: StatusWaiter) => Promise<Value>,
): Promise<Value> {
  const waiter = createStatusWaiter(parts.timers, accepts);
  letItWait(known.asked, waiter);
  try {
    return await work(waiter);
  } finally {
    theWaitIsOver(known.asked, waiter);
  }
}

function isIdle({ phase }: DeviceCaptureStatus): boolean {
  return phase === 'idle';
}

export function isBusyOrHasEnded({ phase, ended }: DeviceCaptureStatus): boolean {
  return phase !== 'idle' || ended !== null;
}
