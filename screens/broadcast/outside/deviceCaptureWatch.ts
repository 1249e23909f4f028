/**
 * Follows this device's capture for the whole application, whether somebody is signed in or not. It
 * knows what the capture does and whether a Stop was asked for outside the page, and has recordings
 * finished with the right addresses.
 */
import type { FinishWithAddresses } from '../../../protocol/finishProtocol.ts';
import type { StopListening } from '../../../protocol/bridge.ts';
import { NOT_CAPTURING } from '../../../protocol/captureProtocol.ts';
import {
  captureJustWentIdle,
  type DeviceCapture,
  type DeviceCaptureStatus,
  stopAsAnswered,
} from '../../capture/deviceCapture.ts';
import { createStore, type Readable } from '../../kit/state/store.ts';
import { ignoringFailure } from '../controller/controller.ts';

export type DeviceCaptureWatch = Readable<DeviceCaptureNow> & {
  /** Call this when somebody signs in or chooses another council. */
  signedInTo(council: string | null): void;
  /** Call this when the officer decides not to stop. */
  forgetStopAsked(): void;
  /** Stops the capture from outside the signed-in pages. Gives whether the capture accepted it. */
  stop(leaveOutTheUnconfirmed: boolean): Promise<boolean>;
  chooseInput(input: number): void;
  end(): void;
};

export type DeviceCaptureNow = {
  status: DeviceCaptureStatus;
  stopAsked: boolean;
  /** Tells a Stop that is asked for again from the one before, which may still be unanswered. */
  timesStopAsked: number;
};

export type DeviceCaptureWatchParts = {
  /** The capture that broadcasts from here, which can be the browser's. */
  capture: DeviceCapture | null;
  /** The capture of the installed app, which keeps recordings. */
  nativeCapture: DeviceCapture | null;
  /** Called as a Stop is pressed, with what it stops. */
  onStop(status: DeviceCaptureStatus): void;
  finishWith(): FinishWithAddresses;
  onActive(listener: () => void): StopListening;
  watchTheBattery(report: (percent: number) => void): StopListening;
};

export function createDeviceCaptureWatch(parts: DeviceCaptureWatchParts): DeviceCaptureWatch {
  const { capture, nativeCapture } = parts;
  const subscriptions: (StopListening | Promise<StopListening>)[] = [];
  const now = createStore<DeviceCaptureNow>({
    status: NOT_CAPTURING,
    stopAsked: false,
    timesStopAsked: 0,
  });
  let isHeard = false;
  let council: string | null = null;

  const askToFinish = foldedAsks(async () => {
    await nativeCapture?.finishWith(parts.finishWith()).catch(() => {});
  });

  function take(status: DeviceCaptureStatus): void {
    if (captureJustWentIdle(now.state().status, status)) askToFinish.ask();
    const isBusy = status.phase !== 'idle';
    const { stopAsked, timesStopAsked } = now.state();
    const wasAsked = isHeard ? stopAsked : timesStopAsked > 0;
    isHeard = true;
    now.set({ status, stopAsked: isBusy && wasAsked, timesStopAsked });
  }

  async function readTheFirstStatus(of: DeviceCapture): Promise<void> {
    const status = await of.status();
    if (!isHeard) take(status);
  }

  if (capture !== null) {
    subscriptions.push(capture.onStatus(take));
    const stopAsked = capture.onStopAsked(() => {
      const { status, timesStopAsked } = now.state();
      const isBusy = status.phase !== 'idle';
      now.set({ status, stopAsked: isBusy, timesStopAsked: timesStopAsked + 1 });
    });
    subscriptions.push(stopAsked);
    ignoringFailure(readTheFirstStatus(capture));
  }
  if (nativeCapture !== null) {
    askToFinish.ask();
    subscriptions.push(parts.onActive(askToFinish.ask));
    if (nativeCapture.tellTheBattery) {
      const tell = (percent: number) => ignoringFailure(nativeCapture.tellTheBattery?.(percent));
      subscriptions.push(parts.watchTheBattery(tell));
    }
  }

  return {
    state: now.state,
    subscribe: now.subscribe,
    signedInTo(next) {
      if (next !== null && next !== council) askToFinish.ask();
      council = next;
    },
    forgetStopAsked() {
      now.set({ ...now.state(), stopAsked: false });
      ignoringFailure(capture?.stopNotWanted?.());
    },
    async stop(leaveOutTheUnconfirmed) {
      if (capture === null) return false;
      const { status } = now.state();
      parts.onStop(status);
      const isTaken = await stopAsAnswered(
        capture,
        status,
        leaveOutTheUnconfirmed,
        'signedOutScreen',
      ).then(
        () => true,
        () => false,
      );
      ignoringFailure(capture.stopFinished?.());
      return isTaken;
    },
    chooseInput: (input) => ignoringFailure(capture?.chooseInput(input)),
    end() {
      askToFinish.end();
      for (const subscription of subscriptions) {
        ignoringFailure(Promise.resolve(subscription).then((stop) => stop()));
      }
    },
  };
}

/** Runs `work` once at a time. Requests that come while it runs lead to one more run. */
function foldedAsks(work: () => Promise<void>): { ask(): void; end(): void } {
  let isAtWork = false;
  let isAskedMeanwhile = false;
  let hasEnded = false;

  async function doIt(): Promise<void> {
    isAtWork = true;
    do {
      isAskedMeanwhile = false;
      await work();
    } while (isAskedMeanwhile && !hasEnded);
    isAtWork = false;
  }
  return {
    ask() {
      if (isAtWork) isAskedMeanwhile = true;
      else if (!hasEnded) void doIt();
    },
    end() {
      hasEnded = true;
    },
  };
}
