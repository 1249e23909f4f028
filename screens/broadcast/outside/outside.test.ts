/*
 * Drives `createResumeBeforeSignIn` and `createDeviceCaptureWatch` against hand-made captures that
 * note what they are asked to do. `startOutside` builds the first with one clock, which `pass`
 * moves on together with the hand timers, while `status` pushes a capture status as the device
 * would. Some tests replace a method on the capture after the start, which works because
 * `recordings` and `resume` are called through that same object.
 */
import { setImmediate as settled } from 'node:timers/promises';
import { expect, onTestFinished, test } from 'vitest';
import { NOT_CAPTURING } from '../../../protocol/captureProtocol.ts';
import type { Recording } from '../../../protocol/finishProtocol.ts';
import {
  NOW,
  textsInMemory,
  unfinishedRecording,
} from '../../../testing/benches/broadcastBench.ts';
import { createHandTimers } from '../../../testing/handTimers.ts';
import type { DeviceCapture, DeviceCaptureStatus } from '../../capture/deviceCapture.ts';
import { newBroadcastMemory } from '../controller/broadcastMemory.ts';
import { createDeviceCaptureWatch } from './deviceCaptureWatch.ts';
import { createResumeBeforeSignIn, type SessionWord } from './resumeBeforeSignIn.ts';

/**
 * A `token` that is left out becomes 'token', while an explicit null stays null, because a default
 * replaces only undefined.
 */
type Outside = { session: SessionWord; token?: string | null; recordings?: Recording[] };

async function startOutside({ session, token = 'token', recordings }: Outside) {
  const timers = createHandTimers();
  const memory = newBroadcastMemory(textsInMemory(), textsInMemory());
  const asked: string[] = [];
  let now = 0;
  let tell: ((status: DeviceCaptureStatus) => void) | null = null;
  const capture = {
    onStatus(listener: NonNullable<typeof tell>) {
      tell = listener;
      return Promise.resolve(() => {});
    },
    status: () => Promise.resolve(NOT_CAPTURING),
    recordings: () => Promise.resolve(recordings ?? [unfinishedRecording()]),
    resume: (id: string) => Promise.resolve(void asked.push(id)),
  } as unknown as DeviceCapture;
  const resume = createResumeBeforeSignIn({
    capture,
    memory,
    currentSessionToken: () => Promise.resolve(token),
    vorbelsBaseAddress: () => 'https://vorbels.example',
    timers,
    now: () => NOW + now,
    monotonicNow: () => now,
    onActive: () => () => {},
  });
  onTestFinished(() => resume.end());
  resume.sessionIs(session);
  // Moves time in steps of a second and lets promises settle before each step and at the end, so
  // that a timer set by an answer can still fire within the same call. `pass(3000)` makes three
  // steps and settles four times; `pass(0)` only settles. Give whole seconds: 1500 would move the
  // clock by 2000 and skip the last settling.
  async function pass(milliseconds: number): Promise<void> {
    for (let left = milliseconds; left >= 0; left -= 1000) {
      await settled();
      if (left === 0) return;
      now += 1000;
      timers.pass(1000);
    }
  }
  async function status(change: Partial<DeviceCaptureStatus>): Promise<void> {
    tell?.({ ...NOT_CAPTURING, ...change });
    await pass(0);
  }
  return { resume, memory, asked, capture, pass, status };
}

/**
 * With a null token, this is the only kind of recording that may be resumed.
 */
const WITHOUT_ONDRAVAL = unfinishedRecording({ made: 'recordedWithoutOndraval' });

test.each<[string, Outside, number]>([
  ['vorbels is out of reach', { session: 'unreachable' }, 1],
  ['signed out', { session: 'signedOut', token: null }, 0],
  [
    'signed out, recorded without Ondraval',
    { session: 'signedOut', token: null, recordings: [WITHOUT_ONDRAVAL] },
    1,
  ],
  ['signed in', { session: 'signedIn' }, 0],
])('a lost recording while %s', async (_, outside, times) => {
  const { asked, pass } = await startOutside(outside);
  await pass(3000);
  expect(asked).toHaveLength(times);
});

test('when a capture has just started, it is asked again for its recordings', async () => {
  const { asked, capture, pass } = await startOutside({
    session: 'signedOut',
    token: null,
    recordings: [WITHOUT_ONDRAVAL],
  });
  const { recordings } = capture;
  // The first look, at 2 seconds, meets this failure and plans another for 2 seconds later. By
  // then the list works again, so the resume is asked for once.
  capture.recordings = () => Promise.reject(new Error('Not yet.'));
  await pass(3000);
  capture.recordings = recordings;
  await pass(3000);
  expect(asked).toHaveLength(1);
});

test('after somebody has signed in, nothing more is resumed from here', async () => {
  const recordings = [WITHOUT_ONDRAVAL];
  const { resume, asked, capture, pass } = await startOutside({
    session: 'unreachable',
    recordings,
  });
  const { resume: ask } = capture;
  const answer = Promise.withResolvers<void>();
  // The id is noted at once, but the answer is held back until after the sign-in, when the module
  // is already resting.
  capture.resume = (...given) => ask(...given).then(() => answer.promise);
  await pass(1000);
  resume.sessionIs('signedIn');
  answer.resolve();
  await pass(61_000);
  expect(asked).toHaveLength(1);
});

test('a capture that never answers is asked twice, and then the officer is told', async () => {
  const { resume, asked, capture, pass } = await startOutside({ session: 'unreachable' });
  const { resume: ask } = capture;
  capture.resume = (...given) => ask(...given).then(() => new Promise<void>(() => {}));
  // Both waits run out within this time. The first counts 1 unanswered, which is still allowed, so
  // a second request follows; the next makes it 2 and the module gives up.
  await pass(65_000);
  expect(asked).toHaveLength(2);
  expect(resume.state().gaveUp).toBe(true);
  resume.sessionIs('checking');
  expect(resume.state().gaveUp).toBe(false);
});

test('a recording that ends again and again within a minute is tried three times', async () => {
  const { resume, asked, pass, status } = await startOutside({ session: 'unreachable' });
  // Each round resumes the recording and ends it after 10 seconds, short of the minute that would
  // clear its tries. After three rounds the count is 3, so the next look gives up, no id is added,
  // and the loop breaks at `round` 3.
  for (let round = 0; round < 5; round += 1) {
    await pass(3000);
    if (asked.length <= round) break;
    await status({ phase: 'resuming', recording: asked[0] ?? null });
    await pass(10_000);
    await status({ ended: 'refused' });
    await status({});
  }
  expect(asked).toHaveLength(3);
  expect(resume.state().gaveUp).toBe(true);
});

test('a refusal is shown, and is passed to the controller when it comes after the wait', async () => {
  const { resume, memory, capture, pass } = await startOutside({ session: 'unreachable' });
  const answer = Promise.withResolvers<void>();
  capture.resume = () => answer.promise;
  await pass(1000);
  resume.sessionIs('signedIn');
  // With the pending request cleared, as when the controller has taken over, the rejection is kept
  // in the memory for it.
  memory.startAskedBeforeSignIn = null;
  answer.reject(new Error('No.'));
  await pass(0);
  expect(memory.refusedAfterTheWait).toMatchObject({ message: 'No.' });
});

test('a Stop from before the first status waits for it, and recordings are finished one run at a time', async () => {
  const asked: string[] = [];
  const told: { status?: (status: DeviceCaptureStatus) => void; stop?: () => void } = {};
  const subscribed = Promise.resolve(() => {});
  const capture = {
    onStatus: (listener: NonNullable<typeof told.status>) => ((told.status = listener), subscribed),
    onStopAsked: (listener: NonNullable<typeof told.stop>) => ((told.stop = listener), subscribed),
    // This never answers, so the status pushed through `told` is the first that the watch hears.
    status: () => new Promise(() => {}),
    finishWith: () => Promise.resolve(void asked.push('finishWith')),
    stopNotWanted: () => Promise.resolve(void asked.push('stopNotWanted')),
  } as unknown as DeviceCapture;
  const watch = createDeviceCaptureWatch({
    capture,
    nativeCapture: capture,
    onStop: () => {},
    finishWith: () => ({ vorbelsAddress: '', uploadAddress: '' }),
    onActive: () => () => {},
    watchTheBattery: () => () => {},
  });
  told.stop?.();
  expect(watch.state().stopAsked).toBe(false);
  told.status?.({ ...NOT_CAPTURING, phase: 'live' });
  expect(watch.state().stopAsked).toBe(true);
  watch.signedInTo('northwick');
  watch.signedInTo('southwick');
  // A real timer lets the promises of both sign-ins settle. The exact list also shows that
  // `stopNotWanted` wasn't called.
  await new Promise((resolve) => setTimeout(resolve));
  expect(asked).toEqual(['finishWith', 'finishWith']);
  watch.forgetStopAsked();
  expect(watch.state().stopAsked).toBe(false);
  watch.end();
});
