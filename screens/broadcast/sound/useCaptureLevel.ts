/*
 * Ties a component to the level of this device's capture, through a controller that useController
 * makes.
 */
import type { DeviceCaptureLevel } from '../../capture/deviceCapture.ts';
import { captureForThisDevice } from '../../capture/nativeCapture.ts';
import { realTimers } from '../../../tools/timers.ts';
import { createStore, useController, useStore } from '../../kit/index.ts';
import { createCaptureLevel } from './captureLevel.ts';

/**
 * Hooks must run in every render, so this store is read while there is no controller.
 */
const NO_READING = createStore<DeviceCaptureLevel | null>(null);

/** Gives null while the capture reports no level. */
export function useCaptureLevel(): DeviceCaptureLevel | null {
  const level = useController(() => createCaptureLevel(captureForThisDevice(), realTimers));
  return useStore(level ?? NO_READING);
}
