/**
 * Runs the steps of a broadcast, such as preparing, going live and stopping, one at a time. A step
 * that is asked for while another runs is dropped, unless the other runs in the background. A Stop
 * can interrupt some steps, which then end at their next wait.
 */
import { isSessionLost } from '../../../vorbels/client/vorbelsError.ts';
import { MESSAGE_MEETING_NOT_KNOWN } from '../../words/steps.ts';
import { MESSAGE_STOP_NOT_TOLD, MESSAGE_STOP_NOT_TOLD_SIGN_IN } from '../../words/stopping.ts';
import { ignoringFailure, type Controller } from '../controller.ts';
import type { BroadcastStep } from '../controllerState.ts';
import {
  beginAStep,
  endTheStep,
  letThePressWait,
  showThatItRuns,
  showTheProblem,
  takeWhatWasPressed,
  waitForTheStop,
  type StepUnderWay,
} from '../known/steps.ts';
import { isMeetingNotKnown, messageOf, StopNotToldError } from '../failures.ts';
import { readTheRowQuietly } from '../atVorbels/row.ts';
import { readTheMeetings } from '../atVorbels/todaysMeetings.ts';
import type { Watch } from '../../../kit/state/watches.ts';

export type HowAStepRuns = {
  /**
   * The step runs in the background: the page doesn't show it, and the last problem stays in view.
   */
  quiet?: boolean;
  readTheRowAfter?: boolean;
};

/** Ends a step silently, because it was interrupted or the controller has ended. */
class StepIsOver extends Error {}

export async function runStep(
  controller: Controller,
  name: BroadcastStep,
  body: (step: StepUnderWay) => Promise<void>,
  { quiet = false, readTheRowAfter = true }: HowAStepRuns = {},
): Promise<void> {
  const { known, parts } = controller;
  if (known.steps.now !== null || known.ended) return;
  const step = beginAStep(known.steps, name, quiet);
  controller.changed();
  try {
    await body(step);
  } catch (failure) {
    if (!(failure instanceof StepIsOver)) tellTheFailure(controller, failure);
  }
  await step.stopping;
  endTheStep(known.steps);
  if (name === 'stopping' || name === 'cancelling') {
    ignoringFailure(parts.capture?.stopFinished?.());
  }
  if (readTheRowAfter) readTheRowQuietly(controller);
  controller.changed();
}

/**
 * Begins what the officer pressed. If a step runs in the background, the press waits for it and
 * isn't lost. For example, a Resume waits while vorbels is still being told of the pause.
 */
export function press(
  controller: Controller,
  name: BroadcastStep,
  begin: () => Promise<void>,
): void {
  const { steps } = controller.known;
  const step = steps.now;
  if (step?.quiet || (step?.name === 'pausing' && name === 'endingThePause')) {
    // After a Stop, other presses no longer count.
    if (steps.pressed?.name !== 'stopping') letThePressWait(steps, { name, begin });
    controller.changed();
  } else {
    void begin();
  }
}

export function watchForAPress(controller: Controller): Watch {
  const { steps } = controller.known;
  return {
    key: () => betweenSteps(controller, steps.pressed !== null),
    begin: () => void takeWhatWasPressed(steps)?.begin(),
  };
}

/** The key for a watch that begins when no step runs, and again each time one has ended. */
export function betweenSteps({ known }: Controller, isSo: boolean): string | null {
  return isSo && known.steps.now === null ? String(known.steps.ended) : null;
}

/** The officer has asked for what already runs in the background, so the page now shows it. */
export function showTheStep({ known, changed }: Controller): void {
  if (known.steps.now !== null) showThatItRuns(known.steps.now);
  changed();
}

/** A Stop ends the sound at once, whatever the step is waiting for. */
export async function stopBesidesTheStep(
  controller: Controller,
  step: StepUnderWay,
  stopIt: () => Promise<void>,
): Promise<void> {
  const stopping = stopIt().catch((failure: unknown) => {
    showTheProblem(controller.known.steps, messageOf(failure));
  });
  waitForTheStop(step, stopping);
  controller.changed();
  await stopping;
  waitForTheStop(step, null);
  controller.changed();
}

/**
 * Waits for work that is part of a step. The step goes no further if a Stop has interrupted it or
 * the controller has ended.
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
    showTheProblem(known.steps, MESSAGE_MEETING_NOT_KNOWN);
  } else {
    showTheProblem(known.steps, (wasNotTold ? `${MESSAGE_STOP_NOT_TOLD} ` : '') + messageOf(cause));
  }
  // The list of meetings is out of date, and the officer must choose from a new one.
  if (isMeetingNotKnown(cause)) void readTheMeetings(controller);
}
