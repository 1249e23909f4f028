/** vorbels's check of a test broadcast: each step on the way to listeners, in order. */

import { isARecord, isOneOf } from '../../../tools/records.ts';
export const TEST_CHECK_STEPS = ['received', 'carried', 'served'] as const;
export type TestCheckStepName = (typeof TEST_CHECK_STEPS)[number];

export const TEST_CHECK_OUTCOMES = ['passed', 'failed', 'notChecked'] as const;
export type TestCheckOutcome = (typeof TEST_CHECK_OUTCOMES)[number];

export type TestCheckStep = {
  step: TestCheckStepName;
  outcome: TestCheckOutcome;
  why: string | null;
};
export type TestCheck = { result: TestCheckOutcome; steps: TestCheckStep[] };

/** One step of vorbels's answer, or null for what can't be read. */
export function readTestCheckStep(given: unknown): TestCheckStep | null {
  if (!isARecord(given)) return null;
  const { step, outcome, why } = given;
  if (!isOneOf(TEST_CHECK_STEPS, step) || !isOneOf(TEST_CHECK_OUTCOMES, outcome)) return null;
  return { step, outcome, why: typeof why === 'string' ? why : null };
}
