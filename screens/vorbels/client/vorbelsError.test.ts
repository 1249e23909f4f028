/*
 * Builds failures by hand and checks which kind their status gives, and which of the four
 * yes-or-no questions about a failure then hold. No request is sent.
 */
import { expect, test } from 'vitest';
import {
  failureKind,
  isAnswerLost,
  isInTrouble,
  isNotAnswering,
  isSessionLost,
  VorbelsError,
} from './vorbelsError.ts';

const QUESTIONS = { isNotAnswering, isInTrouble, isAnswerLost, isSessionLost };

test.each([
  [null, 'noAnswer', ['isNotAnswering', 'isInTrouble', 'isAnswerLost']],
  [503, 'notReached', ['isNotAnswering', 'isInTrouble', 'isAnswerLost']],
  [500, 'serverFailed', ['isInTrouble', 'isAnswerLost']],
  [408, 'gaveUp', ['isAnswerLost']],
  [200, 'emptyAnswer', ['isAnswerLost']],
  [429, 'tooManyRequests', []],
  [426, 'sessionOver', ['isSessionLost']],
  [409, 'refused', []],
])('a failure of status %s is "%s": %j', (status, kind, answeredYes) => {
  // No answer is passed, so it is null. That makes status 200 an "emptyAnswer" here, while the
  // last test gives the same status an answer and gets "refused".
  const failure = new VorbelsError(status, 'No.');
  expect(failureKind(failure)).toBe(kind);
  // The names keep the order of QUESTIONS, so each row must list them in that order.
  const yes = Object.entries(QUESTIONS).filter(([, isIt]) => isIt(failure));
  expect(yes.map(([name]) => name)).toEqual(answeredYes);
});

test('a refusal says what it is about, and a fault of our own is no failure of vorbels', () => {
  expect(failureKind(new VorbelsError(200, 'No.', { message: 'No' }))).toBe('refused');
  expect(failureKind(new Error('a fault'))).toBeNull();
});
