/**
 * One step of a broadcast at a time: getting ready, going live, stopping and the rest. A step asked
 * for while another runs is dropped, unless the officer can't see the other; a Stop may interrupt some,
 * which then end at their next wait.
 */
import { isSessionLost } from '../../../vorbels/client/vorbelsError.ts';
import { MESSAGE_MEETING_NOT_KNOWN } from '../../words/steps.ts';
import { MESSAGE_STOP_NOT_TOLD, MESSAGE_STOP_NOT_TOLD_SIGN_IN } from '../../words/stopping.ts';
import { ignoringFailure, type Controller } from '../controller.ts';
import type { BroadcastStep, StepUnderWay } from '../controllerState.ts';
import { isMeetingNotKnown, messageOf, StopNotToldError } from '../failures.ts';
import { readTheMeetings, readTheRowQuietly } from '../reading.ts';

export type HowAStepRuns = {
  /** In the background: the page shows no step, and its last problem stays. */
  quiet?: boolean;
  readTheRowAfter?: boolean;
};

/** Ends a step without a word: it was interrupted, or nobody is there for it any more. */
class StepIsOver extends Error {}

export async function runStep(
  controller: Controller,
  name: BroadcastStep,
  body: (step: StepUnderWay) => Promise<void>,
  { quiet = false, readTheRowAfter = true }: HowAStepRuns = {},
): Promise<void> {
  const { held, parts } = controller;
  if (held.step !== null || held.ended) return;
  const step: StepUnderWay = { name, quiet, stopping: null, interrupted: false };
  held.step = step;
  if (!quiet) {
    held.problem = null;
    held.unprepareOwed = null;
  }
  controller.changed();
  try {
    await body(step);
  } catch (failure) {
    if (!(failure instanceof StepIsOver)) tellTheFailure(controller, failure);
  }
  await step.stopping;
  held.step = null;
  held.stepsEnded += 1;
  if (name === 'stopping' || name === 'cancelling') {
    ignoringFailure(parts.capture?.stopFinished?.());
  }
  if (readTheRowAfter) readTheRowQuietly(controller);
  controller.changed();
}

/**
 * Begins what the officer pressed. A press is never lost on something that only runs in the background:
 * it waits for that, as a Resume does for a pause of which vorbels is still being told.
 */
export function press(
  controller: Controller,
  name: BroadcastStep,
  begin: () => Promise<void>,
): void {
  const { held, changed } = controller;
  const { step } = held;
  if (step?.quiet || (step?.name === 'pausing' && name === 'endingThePause')) {
    // After a Stop, nothing else was meant any more.
    held.pressed = step.interrupted ? null : { name, begin };
    changed();
  } else {
    void begin();
  }
}

/**
 * Waits as a part of a step. Whatever comes of the work, the step goes no further once a Stop has
 * interrupted it or the controller has ended.
 */
export async function inStep<Value>(
  { held }: Controller,
  step: StepUnderWay,
  work: Promise<Value>,
): Promise<Value> {
  try {
    return await work;
  } finally {
    await step.stopping;
    if (held.ended || step.interrupted) endQuietly();
  }
}

export function endQuietly(): never {
  throw new StepIsOver();
}

export function isAStepOver(failure: unknown): boolean {
  return failure instanceof StepIsOver;
}

function tellTheFailure(controller: Controller, failure: unknown): void {
  const { held } = controller;
  const wasNotTold = failure instanceof StopNotToldError;
  const cause = wasNotTold ? failure.cause : failure;
  if (isSessionLost(cause)) {
    held.given.checkSession(wasNotTold ? MESSAGE_STOP_NOT_TOLD_SIGN_IN : null);
  } else if (isMeetingNotKnown(cause) && held.status.phase === 'prepared') {
    held.problem = MESSAGE_MEETING_NOT_KNOWN;
  } else {
    held.problem = (wasNotTold ? `${MESSAGE_STOP_NOT_TOLD} ` : '') + messageOf(cause);
  }
  // It is no longer what the list says, from which one is to be chosen again.
  if (isMeetingNotKnown(cause)) void readTheMeetings(controller);
}
