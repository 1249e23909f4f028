/**
 * Ends a capture process that no longer answers, when the officer asks for it. Nothing else ever
 * ends one. The process is first asked to end, and then made to; the capture watch starts the next
 * one.
 */
import type { PlainAnswer } from '../../../protocol/bridge.ts';
import { realTimers, settledWithin, type Timers } from '../../../tools/timers.ts';
import type { ChildProcess } from '../runtime/desktopRuntime.ts';

export type CaptureRestart = {
  captureBegan(capture: ChildProcess): void;
  captureEnded(): void;
  startTheCaptureAgain(): Promise<PlainAnswer>;
};

export type CaptureRestartParts = {
  readonly log: (line: string) => void;
  readonly timers?: Timers;
  readonly endByForce?: (processId: number) => void;
};

const ENDED_BY_FORCE_AFTER_MILLISECONDS = 5000;
const GONE_AFTER_FORCE_MILLISECONDS = 5000;

export const MESSAGE_NO_CAPTURE_TO_START_AGAIN =
  "This device's broadcast has already ended, and is starting again by itself.";
export const MESSAGE_CAPTURE_WOULD_NOT_END =
  "This device's broadcast could not be started again. Restart the device, then open Ondraval.";

export function createCaptureRestart({
  log,
  timers = realTimers,
  endByForce = endWithSigkill,
}: CaptureRestartParts): CaptureRestart {
  let running: ({ readonly capture: ChildProcess } & PromiseWithResolvers<void>) | null = null;
  let inHand: Promise<PlainAnswer> | null = null;

  async function endIt({
    capture,
    promise: ended,
  }: NonNullable<typeof running>): Promise<PlainAnswer> {
    const processId = capture.processId();
    log(
      `the officer asked for the broadcast to be started again, as it was not answering: ending capture process ${processId}`,
    );
    capture.end();
    if (await settledWithin(timers, ENDED_BY_FORCE_AFTER_MILLISECONDS, ended)) return { ok: true };
    log(
      `capture process ${processId} had not ended ${ENDED_BY_FORCE_AFTER_MILLISECONDS} ms after it was asked to, and is ended by force`,
    );
    if (processId !== null) endByForce(processId);
    if (await settledWithin(timers, GONE_AFTER_FORCE_MILLISECONDS, ended)) return { ok: true };
    log(
      `capture process ${processId} had still not ended ${GONE_AFTER_FORCE_MILLISECONDS} ms after it was ended by force`,
    );
    return { ok: false, message: MESSAGE_CAPTURE_WOULD_NOT_END };
  }

  return {
    captureBegan(capture) {
      running = { capture, ...Promise.withResolvers<void>() };
    },
    captureEnded() {
      running?.resolve();
      running = null;
    },
    startTheCaptureAgain() {
      // A second press waits for the same end, and never ends the next process.
      if (inHand) return inHand;
      if (!running)
        return Promise.resolve({ ok: false, message: MESSAGE_NO_CAPTURE_TO_START_AGAIN });
      inHand = endIt(running).finally(() => void (inHand = null));
      return inHand;
    },
  };
}

/** SIGKILL is the only signal that also ends a process that is suspended. */
function endWithSigkill(processId: number): void {
  try {
    process.kill(processId, 'SIGKILL');
  } catch {
    // It has gone already.
  }
}
