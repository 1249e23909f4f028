/** The level of the sound that this device's capture hears. */
import type { DeviceCapture, DeviceCaptureLevel } from '../../capture/deviceCapture.ts';
import type { Timers } from '../../../tools/timers.ts';
import { createStore, type Readable } from '../../kit/state/store.ts';

/**
 * A meter must not hang on an old level, so a reading counts for this long unless another follows.
 */
const NO_READING_AFTER_MILLISECONDS = 1500;

export type CaptureLevelNow = Readable<DeviceCaptureLevel | null> & { end(): void };

export function createCaptureLevel(
  capture: Pick<DeviceCapture, 'onLevel'> | null,
  timers: Timers,
): CaptureLevelNow {
  const level = createStore<DeviceCaptureLevel | null>(null);
  let hasEnded = false;
  let forgetTheLapse: (() => void) | null = null;

  // Each reading restarts the wait, so the level goes back to null only after 1500 ms without one.
  // With no capture it stays null.
  const listening = capture?.onLevel((heard) => {
    if (hasEnded) return;
    forgetTheLapse?.();
    forgetTheLapse = timers.after(NO_READING_AFTER_MILLISECONDS, () => level.set(null));
    level.set(heard);
  });
  // If listening fails there is no reading, which the meter shows.
  listening?.catch(() => {});

  return {
    state: level.state,
    subscribe: level.subscribe,
    end() {
      // The listener can only be removed once onLevel's promise resolves, so the flag drops
      // readings that arrive before then.
      hasEnded = true;
      forgetTheLapse?.();
      listening?.then((stop) => stop()).catch(() => {});
    },
  };
}
