/** What was already done for this device's recordings, so that nothing is done twice, or given up too soon. */
import type { Controller } from '../controller.ts';
import type { HeldTries } from '../controllerState.ts';

/** A recording that keeps being cut short is no longer carried on by itself. */
const CARRIED_ON_BY_ITSELF_AT_MOST = 2;

/** The facts that it takes are the same, but not what has become of them. */
export function decideAgain({ known }: Controller): void {
  const tries: HeldTries = known.tries;
  tries.decisionsAsked += 1;
}

/** False when it was the last that was done. */
export function markAsDone({ known }: Controller, decision: string): boolean {
  const tries: HeldTries = known.tries;
  if (decision === tries.lastDone) return false;
  tries.lastDone = decision;
  return true;
}

export function letItBeDoneAgain({ known }: Controller): void {
  const tries: HeldTries = known.tries;
  tries.lastDone = '';
}

export function noteTheCarryOn({ known }: Controller, recording: string | null): void {
  const tries: HeldTries = known.tries;
  tries.lastDone = `carryOn ${recording ?? ''}`;
}

export function noteTheTry({ known }: Controller, ...recordings: string[]): void {
  const tries: HeldTries = known.tries;
  tries.alreadyTried = new Set([...tries.alreadyTried, ...recordings]);
}

export function forgetTheTry({ known }: Controller, recording: string): void {
  const tries: HeldTries = known.tries;
  tries.alreadyTried = new Set([...tries.alreadyTried].filter((id) => id !== recording));
}

export function noteThatItIsNotFinished(controller: Controller, recording: string): void {
  const tries: HeldTries = controller.known.tries;
  tries.notFinished = new Set([...tries.notFinished, recording]);
  decideAgain(controller);
}

export function noteTheResume(controller: Controller, recording: string): void {
  const tries: HeldTries = controller.known.tries;
  const times = (tries.timesResumed.get(recording) ?? 0) + 1;
  tries.timesResumed = new Map([...tries.timesResumed, [recording, times]]);
  if (times <= CARRIED_ON_BY_ITSELF_AT_MOST) forgetTheTry(controller, recording);
  decideAgain(controller);
}

/** It is live again: should it be lost once more, that is as good as for the first time. */
export function forgetTheResumes(controller: Controller, recording: string): void {
  const tries: HeldTries = controller.known.tries;
  forgetTheTry(controller, recording);
  tries.timesResumed = new Map([...tries.timesResumed].filter(([id]) => id !== recording));
}
