/**
 * One step of a broadcast at a time: getting ready, going live, stopping and the rest. A step asked
 * for while another runs is dropped, unless the officer can't see the other; a Stop may interrupt some,
 * which then end at their next wait.
 */
import { isSessionLost } from '../../../vorbels/client/vorbelsError.ts';
import { MESSAGE_MEETING_NOT_KNOWN } from '../../words/steps.ts';
import { MESSAGE_STOP_NOT_TOLD, MESSAGE_STOP_NOT_TOLD_SIGN_IN } from '../../words/stopping.ts';
import { ignoringFailure, type Controller } from '../controller.ts';
import type { BroadcastStep } from '../controllerState.ts';
import type { HeldStep, HeldSteps, StepUnderWay } from '../known/known.ts';
import { isMeetingNotKnown, messageOf, StopNotToldError } from '../failures.ts';
import { readTheRowQuietly } from '../atVorbels/row.ts';
import { readTheMeetings } from '../atVorbels/todaysMeetings.ts';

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
  const { known, parts } = controller;
  const steps: HeldSteps = known.steps;
  if (steps.now !== null || known.ended) return;
  const step: HeldStep = { name, quiet, stopping: null, interrupted: false };
  steps.now = step;
  if (!quiet) {
    steps.problem = null;
    steps.unprepareOwed = null;
  }
  controller.changed();
  try {
    await body(step);
  } catch (failure) {
    if (!(failure instanceof StepIsOver)) tellTheFailure(controller, failure);
  }
  await step.stopping;
  steps.now = null;
  steps.ended += 1;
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
  const steps: HeldSteps = controller.known.steps;
  const step = steps.now;
  if (step?.quiet || (step?.name === 'pausing' && name === 'endingThePause')) {
    // After a Stop, nothing else was meant any more.
    steps.pressed = step.interrupted ? null : { name, begin };
    controller.changed();
  } else {
    void begin();
  }
}

export function beginWhatWasPressed({ known }: Controller): void {
  const steps: HeldSteps = known.steps;
  const { pressed } = steps;
  steps.pressed = null;
  void pressed?.begin();
}

/** The officer asks for what already runs in the background. */
export function showTheStep({ known, changed }: Controller): void {
  const step: HeldStep | null = known.steps.now;
  if (step !== null) step.quiet = false;
  changed();
}

/** A Stop ends the sound at once, whatever the step is waiting for. */
export async function stopBesidesTheStep(
  controller: Controller,
  underWay: StepUnderWay,
  stopIt: () => Promise<void>,
): Promise<void> {
  const step: HeldStep = underWay;
  step.stopping = stopIt().catch((failure: unknown) => {
    showTheProblem(controller, messageOf(failure));
  });
  controller.changed();
  await step.stopping;
  step.stopping = null;
  controller.changed();
}

/** It ends after its present wait, and what was pressed behind it is not begun. */
export function interruptTheStep({ known }: Controller, underWay: StepUnderWay): void {
  const step: HeldStep = underWay;
  const steps: HeldSteps = known.steps;
  step.interrupted = true;
  steps.pressed = null;
}

export function showTheProblem({ known }: Controller, problem: string | null): void {
  const steps: HeldSteps = known.steps;
  steps.problem = problem;
}

/** Unless another has taken its place. */
export function theProblemIsOver(controller: Controller, problem: string): void {
  if (controller.known.steps.problem === problem) showTheProblem(controller, null);
}

/** vorbels is told again later; null once it has been. */
export function oweTheUnprepare({ known }: Controller, owed: HeldSteps['unprepareOwed']): void {
  const steps: HeldSteps = known.steps;
  steps.unprepareOwed = owed;
}

/**
 * Waits as a part of a step. Whatever comes of the work, the step goes no further once a Stop has
 * interrupted it or the controller has ended.
 */
export async function inStep<Value>(
  { known }: Controller,
  step: StepUnderWay,
  work: Promise<Value>,
): Promise<Value> {
  try {
    return await work;
  } finally {
    await step.stopping;
    if (known.ended || step.interrupted) endQuietly();
  }
}

export function endQuietly(): never {
  throw new StepIsOver();
}

export function isAStepOver(failure: unknown): boolean {
  return failure instanceof StepIsOver;
}

function tellTheFailure(controller: Controller, failure: unknown): void {
  const { known } = controller;
  const wasNotTold = failure instanceof StopNotToldError;
  const cause = wasNotTold ? failure.cause : failure;
  if (isSessionLost(cause)) {
    known.given.checkSession(wasNotTold ? MESSAGE_STOP_NOT_TOLD_SIGN_IN : null);
  } else if (isMeetingNotKnown(cause) && known.status.phase === 'prepared') {
    showTheProblem(controller, MESSAGE_MEETING_NOT_KNOWN);
  } else {
    showTheProblem(controller, (wasNotTold ? `${MESSAGE_STOP_NOT_TOLD} ` : '') + messageOf(cause));
  }
  // It is no longer what the list says, from which one is to be chosen again.
  if (isMeetingNotKnown(cause)) void readTheMeetings(controller);
}
