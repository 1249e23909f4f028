/** What the row of the test broadcast shows at each stage. */
import type { CheckMark } from '../words/checks.ts';
import {
  TEST_BROADCAST_WORDS,
  TEST_FAILURES_IN_WORDS,
  TEST_NOT_CHECKED_IN_WORDS,
  TEST_STEPS_IN_WORDS,
} from '../words/testBroadcast.ts';
import type { TestBroadcastShown } from './testBroadcast.ts';

export type TestBroadcastDisplay = {
  mark: CheckMark;
  word: string | null;
  lines: readonly string[];
  stepsTicked: readonly string[];
  button: string;
  pending: boolean;
};

const STEPS = [
  TEST_STEPS_IN_WORDS.received,
  TEST_STEPS_IN_WORDS.carried,
  TEST_STEPS_IN_WORDS.served,
];

export function testBroadcastRowDisplay(
  shown: TestBroadcastShown,
  captureNotAnswering: boolean,
): TestBroadcastDisplay {
  const display = testBroadcastDisplay(shown);
  return captureNotAnswering ? { ...display, mark: 'none', word: 'Not known' } : display;
}

export function testBroadcastDisplay(shown: TestBroadcastShown): TestBroadcastDisplay {
  const words = TEST_BROADCAST_WORDS;
  const before = { mark: 'none', stepsTicked: [], button: words.test, pending: false } as const;
  const after = { ...before, button: words.testAgain };
  switch (shown.stage) {
    case 'idle':
      return { ...before, word: null, lines: words.explained };
    case 'sending':
      return { ...before, word: 'Sending', lines: [words.sending], pending: true };
    case 'checking':
      return { ...before, word: 'Checking', lines: [words.checking], pending: true };
    case 'passed':
      return {
        ...after,
        mark: 'tick',
        word: 'OK',
        lines: [words.everyStepWorked],
        stepsTicked: STEPS,
      };
    case 'failed': {
      const lines = [TEST_FAILURES_IN_WORDS[shown.because]];
      const stepsTicked = STEPS.slice(0, shown.step - 1);
      return { ...after, mark: 'warning', word: 'Check', lines, stepsTicked };
    }
    default:
      return { ...after, word: 'Not known', lines: [TEST_NOT_CHECKED_IN_WORDS[shown.because]] };
  }
}
