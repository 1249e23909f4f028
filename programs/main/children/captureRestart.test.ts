import { setImmediate as settle } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { createHandChildren } from '../../../testing/processes/handChildren.ts';
import { createHandTimers } from '../../../testing/handTimers.ts';
import {
  createCaptureRestart,
  MESSAGE_CAPTURE_WOULD_NOT_END,
  MESSAGE_NO_CAPTURE_TO_START_AGAIN,
} from './captureRestart.ts';

test('the officer can end a capture process, by force where it must be, and never the next one', async () => {
  const children = createHandChildren();
  const timers = createHandTimers();
  const endedByForce: number[] = [];
  const restart = createCaptureRestart({
    log() {},
    timers,
    endByForce: (processId) => void endedByForce.push(processId),
  });
  const passes = async (milliseconds: number) => {
    timers.pass(milliseconds);
    await settle();
  };
  const none = { ok: false, message: MESSAGE_NO_CAPTURE_TO_START_AGAIN };
  expect(await restart.startTheCaptureAgain()).toEqual(none);

  const willing = children.start();
  restart.captureBegan(willing);
  const presses = [restart.startTheCaptureAgain()];
  expect(willing.hasBeenAskedToEnd).toBe(true);
  restart.captureEnded();
  const next = children.start();
  restart.captureBegan(next);
  presses.push(restart.startTheCaptureAgain());
  expect(await Promise.all(presses)).toEqual([{ ok: true }, { ok: true }]);
  expect(next.hasBeenAskedToEnd).toBe(false);
  await passes(20_000);
  expect(endedByForce).toEqual([]);

  const stubborn = restart.startTheCaptureAgain();
  await passes(4999);
  expect(endedByForce).toEqual([]);
  await passes(1);
  expect(endedByForce).toEqual([2]);
  await passes(5000);
  expect(await stubborn).toEqual({ ok: false, message: MESSAGE_CAPTURE_WOULD_NOT_END });

  const atLast = restart.startTheCaptureAgain();
  await passes(5000);
  restart.captureEnded();
  expect(await atLast).toEqual({ ok: true });
  expect(await restart.startTheCaptureAgain()).toEqual(none);
});
