/** Waits for the status of the capture that a step needs. */
import type { DeviceCaptureStatus } from '../../../capture/deviceCapture.ts';
import type { Timers } from '../../../../tools/timers.ts';

export type StatusWaiter = {
  /** The first status that fits ends the wait, even if it comes before `within` is called. */
  take(status: DeviceCaptureStatus): void;
  /** Gives the status, or null when none came in time or the wait was given up. */
  within(milliseconds: number): Promise<DeviceCaptureStatus | null>;
  giveUp(): void;
};

export function createStatusWaiter(
  timers: Timers,
  accepts: (status: DeviceCaptureStatus) => boolean,
): StatusWaiter {
  let settle: ((status: DeviceCaptureStatus | null) => void) | null = null;
  const settled = new Promise<DeviceCaptureStatus | null>((resolve) => {
    settle = resolve;
  });
  return {
    take(status) {
      if (accepts(status)) settle?.(status);
    },
    async within(milliseconds) {
      const cancel = timers.after(milliseconds, () => settle?.(null));
      const status = await settled;
      cancel();
      return status;
    },
    giveUp: () => settle?.(null),
  };
}
