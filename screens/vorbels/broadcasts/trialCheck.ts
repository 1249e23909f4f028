/** vorbels's check of a test broadcast: each step on the way to listeners, in order. */

import { isARecord, isOneOf } from '../../../tools/records.ts';
export const TRIAL_CHECK_STEPS = ['received', 'carried', 'served'] as const;
export type TrialCheckStepName = (typeof TRIAL_CHECK_STEPS)[number];

export const TRIAL_CHECK_OUTCOMES = ['passed', 'failed', 'notChecked'] as const;
export type TrialCheckOutcome = (typeof TRIAL_CHECK_OUTCOMES)[number];

export type TrialCheckStep = {
  step: TrialCheckStepName;
  outcome: TrialCheckOutcome;
  why: string | null;
};
export type TrialCheck = { result: TrialCheckOutcome; steps: TrialCheckStep[] };

/** One step of vorbels's answer, or null for what can't be read. */
export function readTrialCheckStep(given: unknown): TrialCheckStep | null {
  if (!isARecord(given)) return null;
  const { step, outcome, why } = given;
  if (!isOneOf(TRIAL_CHECK_STEPS, step) || !isOneOf(TRIAL_CHECK_OUTCOMES, outcome)) return null;
  return { step, outcome, why: typeof why === 'string' ? why : null };
}
