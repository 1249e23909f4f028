/** The step that runs, the one that the officer pressed next, and what earlier ones left to do. */
import type { BroadcastStep } from '../controllerState.ts';

type WrittenStep = {
  readonly name: BroadcastStep;
  /** True for a retry or a check in the background, which the page doesn't show. */
  quiet: boolean;
  /** A Stop that was pressed during the step. The step waits until the capture has answered it. */
  stopping: Promise<void> | null;
  /** True after a Stop. The step then ends after its current wait, and changes nothing more. */
  interrupted: boolean;
};

export type StepUnderWay = Readonly<WrittenStep>;

export type StepPressed = { readonly name: BroadcastStep; begin(): Promise<void> };

type Written = {
  now: StepUnderWay | null;
  ended: number;
  /** The step that the officer pressed while another one runs. */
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

export function letThePressWait(steps: Written, pressed: StepPressed): void {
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

/** `stopping` is null once the capture has answered the Stop. */
export function waitForTheStop(step: WrittenStep, stopping: Promise<void> | null): void {
  step.stopping = stopping;
}

/** The step ends after its current wait, and a press that waited for it is dropped. */
export function interruptTheStep(steps: Written, step: WrittenStep): void {
  step.interrupted = true;
  steps.pressed = null;
}

export function showTheProblem(steps: Written, problem: string | null): void {
  steps.problem = problem;
}

/** A newer problem stays in view. The reason may stand behind `problem`, and goes with it. */
export function theProblemIsOver(steps: Written, problem: string): void {
  if (steps.problem?.startsWith(problem)) steps.problem = null;
}

/** `owed` is the meeting that vorbels must still be told to unprepare, or null. */
export function oweTheUnprepare(steps: Written, owed: StepsRun['unprepareOwed']): void {
  steps.unprepareOwed = owed;
}
