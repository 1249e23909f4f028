/*
 * Runs `createStoppingOutside` on a store that plays the watch and a capture whose answers depend
 * on the flags of `device`. `startWorking` begins with recording r1 live; a test then calls
 * `stop`, makes the capture idle with `goIdle`, and moves time with `pass`. The checks cover the
 * summary, how far the recording is confirmed, and which recordings were reported as stopped here.
 */
import { setImmediate as settled } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { NOT_CAPTURING } from '../../../protocol/captureProtocol.ts';
import { unfinishedRecording } from '../../../testing/benches/broadcastBench.ts';
import { createHandTimers } from '../../../testing/handTimers.ts';
import type { DeviceCapture } from '../../capture/deviceCapture.ts';
import { createStore } from '../../kit/state/store.ts';
import type { DeviceCaptureNow } from './deviceCaptureWatch.ts';
import { createStoppingOutside } from './stoppingOutside.ts';

async function startWorking() {
  const timers = createHandTimers();
  const status = { ...NOT_CAPTURING, phase: 'live', recording: 'r1', meetingId: 7 } as const;
  const now = createStore<DeviceCaptureNow>({ status, stopAsked: false, timesStopAsked: 0 });
  const stoppedHere: (string | null)[] = [];
  // Both flags are read at each call, so a test can change them halfway.
  const device = { isStopTaken: true, isOver: false };
  const stopping = createStoppingOutside({
    watch: { ...now, stop: async () => device.isStopTaken },
    nativeCapture: {
      recordings: async () => [unfinishedRecording({ id: 'r1', over: device.isOver })],
    } as unknown as DeviceCapture,
    onStoppedHereOnly: (recording) => stoppedHere.push(recording),
    timers,
    now: () => 0,
  });
  async function pass(milliseconds: number): Promise<void> {
    timers.pass(milliseconds);
    await settled();
  }
  const goIdle = (ended: 'stopped' | null = null) =>
    now.set({ ...now.state(), status: { ...NOT_CAPTURING, ended } });
  return { stopping, device, stoppedHere, pass, goIdle };
}

test('when nobody is signed in, a stop confirms only the recording', async () => {
  const { stopping, device, stoppedHere, pass, goIdle } = await startWorking();
  stopping.stop(false);
  // `stop` sets this before its first await, so it can be read without passing time.
  expect(stopping.state().isStopping).toBe(true);
  await pass(0);
  goIdle();
  expect(stopping.state()).toMatchObject({
    isStopping: false,
    stopped: { stopTaken: 'notConfirmed', recordingSaved: 'waiting', recordedOnly: true },
  });
  // The look made at once found r1 not yet over; the one a second later finds it over.
  device.isOver = true;
  await pass(1000);
  expect(stopping.state()).toMatchObject({
    stopped: { recordingSaved: 'confirmed' },
    listed: { id: 'r1' },
  });
  expect(stoppedHere).toEqual(['r1']);
});

test('a recording that is never listed is not confirmed, and the officer is told of a stop that failed', async () => {
  const { stopping, device, pass, goIdle } = await startWorking();
  device.isStopTaken = false;
  stopping.stop(false);
  await pass(0);
  expect(stopping.state()).toMatchObject({
    isStopping: false,
    problem: expect.stringContaining('could not be stopped') as string,
    stopped: null,
  });
  device.isStopTaken = true;
  stopping.stop(false);
  await pass(0);
  goIdle();
  // Ten steps reach the limit of 10 seconds, and each step lets that second's look finish.
  for (let second = 0; second < 10; second += 1) await pass(1000);
  expect(stopping.state()).toMatchObject({ stopped: { recordingSaved: 'notConfirmed' } });
});

test('a Stop that the capture obeys late is still shown', async () => {
  const { stopping, device, stoppedHere, pass, goIdle } = await startWorking();
  device.isStopTaken = false;
  stopping.stop(false);
  await pass(0);
  // The status ends as 'stopped', so the Stop that seemed to fail is shown after all and its
  // problem is cleared.
  goIdle('stopped');
  expect(stopping.state()).toMatchObject({ problem: null, stopped: { recording: 'r1' } });
  expect(stoppedHere).toEqual(['r1']);
});
