/**
 * A test before the meeting. This device sends half a minute of the room, and vorbels checks each
 * step on the way to listeners, who don't hear it.
 */
import type { TestBroadcast } from '../../../protocol/captureProtocol.ts';
import type { DeviceCapture, DeviceCaptureStatus } from '../../capture/deviceCapture.ts';
import type { Timers } from '../../../tools/timers.ts';
import { createStore, type Readable } from '../../kit/state/store.ts';
import { TEST_CHECK_STEPS, type TestCheck } from '../../vorbels/broadcasts/testCheck.ts';
import { isSessionLost, VorbelsError } from '../../vorbels/client/vorbelsError.ts';
import type { TEST_FAILURES_IN_WORDS, TEST_NOT_CHECKED_IN_WORDS } from '../words/testBroadcast.ts';

export type TestBroadcastShown =
  | { stage: 'idle' | 'sending' | 'checking' | 'passed' }
  /** `step` counts from 1. */
  | { stage: 'failed'; step: number; because: keyof typeof TEST_FAILURES_IN_WORDS }
  | { stage: 'notChecked'; because: keyof typeof TEST_NOT_CHECKED_IN_WORDS };

export type TestBroadcastParts = {
  council: string;
  /** The capture of the installed app, as a browser can't send a test. */
  capture: DeviceCapture | null;
  checkTestBroadcast(): Promise<TestCheck>;
  checkSession(): void;
  timers: Timers;
};

/** What this module needs to know from the broadcast controller. */
export type BroadcastNow = {
  capture: DeviceCaptureStatus;
  isInAStep: boolean;
  captureNotAnswering: boolean;
};

export type TestBroadcastController = Readable<TestBroadcastShown> & {
  readonly isOffered: boolean;
  follow(now: BroadcastNow): void;
  send(): void;
  /** Ends the test, as the capture would go on sending for nobody. */
  pageLeft(): void;
};

const CHECKED_AFTER_SECONDS = 20;
const SEEN_SENDING_WITHIN_MILLISECONDS = 15_000;

const NOT_NOW: TestBroadcastShown = { stage: 'notChecked', because: 'notNow' };

export function createTestBroadcast(parts: TestBroadcastParts): TestBroadcastController {
  const { capture, council, timers } = parts;
  const shown = createStore<TestBroadcastShown>({ stage: 'idle' });
  let now: BroadcastNow | null = null;
  /** Counts the attempts, so that results of an earlier one are ignored. */
  let attempt = 0;
  let preparedFor: number | null = null;
  let testBefore = '';
  let isSeenSending = false;
  let cancelTheWait: (() => void) | null = null;

  function followTheTest(test: TestBroadcast | null): void {
    if (shown.state().stage !== 'sending' || test === null) return;
    // The status is still that of the test before.
    if (testBefore !== '' && JSON.stringify(test) === testBefore) return;
    testBefore = '';
    if (test.stage === 'over') shown.set(testEndedDisplay(test));
    if (test.stage !== 'sending') return;
    isSeenSending = true;
    if (test.sendingForSeconds >= CHECKED_AFTER_SECONDS) void check(attempt);
  }

  async function check(ofAttempt: number): Promise<void> {
    shown.set({ stage: 'checking' });
    let found: TestBroadcastShown;
    try {
      found = readTestCheckAnswer(await parts.checkTestBroadcast());
    } catch (failure) {
      if (ofAttempt === attempt && isSessionLost(failure)) parts.checkSession();
      found = testCheckRefusal(failure);
    }
    if (ofAttempt === attempt) shown.set(found);
  }

  return {
    isOffered: capture?.sendsATest === true,
    state: shown.state,
    subscribe: shown.subscribe,
    follow(next) {
      now = next;
      const status = next.capture;
      const isPrepared = status.phase === 'prepared' && status.council === council;
      const meeting = isPrepared ? status.meetingId : null;
      if (meeting !== preparedFor) {
        preparedFor = meeting;
        attempt += 1;
        if (shown.state().stage !== 'idle') shown.set({ stage: 'idle' });
      }
      followTheTest(isPrepared ? status.test : null);
    },
    send() {
      const isUnderWay = shown.state().stage === 'sending' || shown.state().stage === 'checking';
      const canSend =
        now?.capture.phase === 'prepared' && !now.isInAStep && !now.captureNotAnswering;
      if (capture?.sendsATest !== true || isUnderWay || !canSend) return;
      attempt += 1;
      const thisAttempt = attempt;
      const giveUp = () => {
        if (thisAttempt === attempt && shown.state().stage === 'sending') shown.set(NOT_NOW);
      };
      testBefore = JSON.stringify(now?.capture.test);
      isSeenSending = false;
      shown.set({ stage: 'sending' });
      capture.sendATest().catch(giveUp);
      cancelTheWait?.();
      cancelTheWait = timers.after(SEEN_SENDING_WITHIN_MILLISECONDS, () => {
        if (!isSeenSending) giveUp();
      });
    },
    pageLeft() {
      const test = now?.capture.phase === 'prepared' ? now.capture.test : null;
      if (test && test.stage !== 'over') capture?.endTheTest().catch(() => {});
    },
  };
}

const WHY_WORDS = [
  'notArriving',
  'notCarried',
  'notSetUp',
  'noPlaylist',
  'noSegments',
  'silent',
  'notNew',
] as const;

function readTestCheckAnswer({ result, steps }: TestCheck): TestBroadcastShown {
  const first = steps.find(({ outcome }) => outcome !== 'passed');
  if (first === undefined) return result === 'passed' ? { stage: 'passed' } : NOT_NOW;
  const because = WHY_WORDS.find((word) => word === first.why);
  if (first.outcome !== 'failed' || because === undefined) return NOT_NOW;
  return { stage: 'failed', step: TEST_CHECK_STEPS.indexOf(first.step) + 1, because };
}

function testEndedDisplay({ ended }: TestBroadcast): TestBroadcastShown {
  return ended === 'refused' || ended === 'notConnected' || ended === 'lost'
    ? { stage: 'failed', step: 1, because: ended }
    : { stage: 'notChecked', because: 'endedBefore' };
}

function testCheckRefusal(failure: unknown): TestBroadcastShown {
  const said = failure instanceof VorbelsError && failure.status === 409 ? failure.message : null;
  if (said === 'Broadcast Running') return { stage: 'notChecked', because: 'meetingBroadcast' };
  if (said === 'Test Already Being Checked') return { stage: 'notChecked', because: 'anotherTest' };
  return NOT_NOW;
}

export function isSendingATest({ test }: Pick<DeviceCaptureStatus, 'test'>): boolean {
  return test !== null && test.stage !== 'over';
}
