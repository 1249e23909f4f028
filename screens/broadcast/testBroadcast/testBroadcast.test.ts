import { setImmediate as settled } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { NOT_CAPTURING, type TestBroadcast } from '../../../protocol/captureProtocol.ts';
import { createHandTimers } from '../../../testing/handTimers.ts';
import type { DeviceCapture } from '../../capture/deviceCapture.ts';
import type { TestCheck } from '../../vorbels/broadcasts/testCheck.ts';
import { VorbelsError } from '../../vorbels/client/vorbelsError.ts';
import { createTestBroadcast } from './testBroadcast.ts';
import { testBroadcastDisplay } from './testBroadcastDisplay.ts';

const ALL_PASSED: TestCheck = {
  result: 'passed',
  steps: [
    { step: 'received', outcome: 'passed', why: null },
    { step: 'carried', outcome: 'passed', why: null },
    { step: 'served', outcome: 'passed', why: null },
  ],
};

function startATest(check: () => Promise<TestCheck> = () => Promise.resolve(ALL_PASSED)) {
  const timers = createHandTimers();
  const asked: string[] = [];
  const capture = {
    sendsATest: true,
    sendATest: () => Promise.resolve(void asked.push('send')),
    endTheTest: () => Promise.resolve(void asked.push('end')),
  } as unknown as DeviceCapture;
  const broadcast = createTestBroadcast({
    council: 'northwick',
    capture,
    checkTestBroadcast() {
      asked.push('check');
      return check();
    },
    checkSession: () => void asked.push('session'),
    timers,
  });
  async function capturesTest(change: Partial<TestBroadcast> | null, meetingId = 7): Promise<void> {
    const test: TestBroadcast | null = change && {
      stage: 'sending',
      sendingForSeconds: 0,
      ended: null,
      ...change,
    };
    broadcast.follow({
      capture: { ...NOT_CAPTURING, phase: 'prepared', council: 'northwick', meetingId, test },
      isInAStep: false,
      captureNotAnswering: false,
    });
    await settled();
  }
  return { broadcast, asked, timers, capturesTest };
}

test('a test is sent and checked once after 20 s, and the officer follows each step', async () => {
  const { broadcast, asked, capturesTest } = startATest();
  await capturesTest(null);
  broadcast.send();
  broadcast.send();
  await capturesTest({ sendingForSeconds: 19 });
  expect(broadcast.state()).toEqual({ stage: 'sending' });
  await capturesTest({ sendingForSeconds: 20 });
  await capturesTest({ sendingForSeconds: 21 });
  expect(asked).toEqual(['send', 'check']);
  expect(testBroadcastDisplay(broadcast.state())).toMatchObject({
    mark: 'tick',
    stepsTicked: { length: 3 },
  });
});

test.each([
  ['Broadcast Running', 'meetingBroadcast'],
  ['Test Already Being Checked', 'anotherTest'],
  ['Other', 'notNow'],
])('a check refused with "%s"', async (message, because) => {
  const { broadcast, capturesTest } = startATest(() =>
    Promise.reject(new VorbelsError(409, message)),
  );
  await capturesTest(null);
  broadcast.send();
  await capturesTest({ sendingForSeconds: 20 });
  expect(broadcast.state()).toEqual({ stage: 'notChecked', because });
});

test('a silent test fails at its own step, and the steps before it are ticked', async () => {
  const [received, , served] = ALL_PASSED.steps as [never, never, never];
  const silent = { step: 'carried', outcome: 'failed', why: 'silent' } as const;
  const { broadcast, capturesTest } = startATest(() =>
    Promise.resolve({ result: 'failed', steps: [received, silent, served] }),
  );
  await capturesTest(null);
  broadcast.send();
  await capturesTest({ sendingForSeconds: 20 });
  expect(testBroadcastDisplay(broadcast.state())).toMatchObject({
    mark: 'warning',
    lines: [expect.stringMatching(/^Listeners would hear almost nothing/)],
    stepsTicked: ["Ondraval receives this device's sound"],
  });
});

test("a test that never begins is given up, and the last test's status is not taken for it", async () => {
  const { broadcast, timers, capturesTest } = startATest();
  const last = { stage: 'over', ended: 'lost' } as const;
  await capturesTest(last);
  broadcast.send();
  await capturesTest(last);
  expect(broadcast.state()).toEqual({ stage: 'sending' });
  timers.pass(15_000);
  expect(broadcast.state()).toEqual({ stage: 'notChecked', because: 'notNow' });
});

test('another meeting resets the test, and leaving the page ends it', async () => {
  const { broadcast, asked, capturesTest } = startATest();
  await capturesTest(null);
  broadcast.send();
  await capturesTest({});
  broadcast.pageLeft();
  expect(asked).toEqual(['send', 'end']);
  await capturesTest(null, 8);
  expect(broadcast.state()).toEqual({ stage: 'idle' });
});
