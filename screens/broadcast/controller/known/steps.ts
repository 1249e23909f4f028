/** The step that runs, what the officer pressed behind it, and what the last ones left to tell. */
import type { BroadcastStep } from '../controllerState.ts';

type WrittenStep = {
  readonly name: BroadcastStep;
  /** A retry or a check in the background, which the page doesn't show. */
  quiet: boolean;
  /** A Stop pressed meanwhile, until the capture has answered it: the step goes no further before. */
  stopping: Promise<void> | null;
  /** By a Stop: the step ends after its present wait, without touching anything more. */
  interrupted: boolean;
};

export type StepUnderWay = Readonly<WrittenStep>;

export type StepPressed = { readonly name: BroadcastStep; begin(): Promise<void> };

type Written = {
  now: StepUnderWay | null;
  ended: number;
  /** The step that the officer pressed, while it waits for another to end. */
  pressed: StepPressed | null;
  problem: string | null;
  unprepareOwed: { readonly meetingId: number } | null;
};

export type StepsRun = Readonly<Written>;

export function noStepYet(): StepsRun {
  return { now: null, ended: 0, pressed: null, problem: null, unprepareOwed: null };
}

export function beginAStep(steps: Written, name: BroadcastStep, quiet: boolean): StepUnderWay {
  const step = { name, quiet, stopping: null, interrupted: false };
  steps.now = step;
  if (!quiet) {
    steps.problem = null;
    steps.unprepareOwed = null;
  }
  return step;
}

export function endTheStep(steps: Written): void {
  steps.now = null;
  steps.ended += 1;
}

/** Null for a press that is not to be begun any more. */
export function letThePressWait(steps: Written, pressed: StepPressed | null): void {
  steps.pressed = pressed;
}

export function takeWhatWasPressed(steps: Written): StepPressed | null {
  const { pressed } = steps;
  steps.pressed = null;
  return pressed;
}

export function showThatItRuns(step: WrittenStep): void {
  step.quiet = false;
}

/** Null once the capture has answered the Stop. */
export function waitForTheStop(step: WrittenStep, stopping: Promise<void> | null): void {
  step.stopping = stopping;
}

/** The step ends after its present wait, and what was pressed behind it is not begun. */
export function interruptTheStep(steps: Written, step: WrittenStep): void {
  step.interrupted = true;
  steps.pressed = null;
}

export function showTheProblem(steps: Written, problem: string | null): void {
  steps.problem = problem;
}

/** Unless another has taken its place. */
export function theProblemIsOver(steps: Written, problem: string): void {
  if (steps.problem === problem) steps.problem = null;
}

/** vorbels is told again later; null once it has been. */
export function oweTheUnprepare(steps: Written, owed: StepsRun['unprepareOwed']): void {
  steps.unprepareOwed = owed;
}
