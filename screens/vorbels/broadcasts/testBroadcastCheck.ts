/** Asks vorbels to check a test broadcast on its way to listeners. */
import { isOneOf } from '../../../tools/records.ts';
import { callVorbels } from '../client/callVorbels.ts';
import {
  TEST_CHECK_OUTCOMES,
  TEST_CHECK_STEPS,
  type TestCheck,
  readTestCheckStep,
} from './testCheck.ts';
import { VorbelsError } from '../client/vorbelsError.ts';
import type { VorbelsSession } from '../client/vorbelsSession.ts';

export async function checkTestBroadcast(session: VorbelsSession): Promise<TestCheck> {
  const path = `/app/testbroadcast/${encodeURIComponent(session.council)}`;
  const answer = await callVorbels({ method: 'POST', path, session, body: {} });
  const { result, steps: told } = answer;
  // Anything but a list becomes an empty one, which the length check then refuses.
  const steps = (Array.isArray(told) ? told : []).map(readTestCheckStep);
  // Compares by position, so a known step in the wrong place is dropped. A null beyond the third
  // place does pass, as undefined equals undefined there, and only the comparison with the
  // expected length catches it.
  const read = steps.filter((step, at) => step?.step === TEST_CHECK_STEPS[at]);
  const isWhole = steps.length === read.length && read.length === TEST_CHECK_STEPS.length;
  if (!isWhole || !isOneOf(TEST_CHECK_OUTCOMES, result)) {
    const text = "vorbels' answer about the test is not one the page can read";
    throw new VorbelsError(null, text, answer);
  }
  // Drops nothing at this point; the filter only shows the compiler that no step is null.
  return { result, steps: read.filter((step) => step !== null) };
}
