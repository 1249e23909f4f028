/** Ends the capture process in order, so that what was recorded is whole and Wowza is told. */
import { traceOf } from '../../shared/errors.ts';
import type { CaptureLogWriter } from '../../shared/files/captureLog.ts';
import { EXIT_CODE_ON_AN_ERROR } from '../../shared/processes/childProcess.ts';
import type { PublisherThread } from '../sending/publisherThread.ts';
import type { CaptureHost } from '../host/captureHostParts.ts';
import type { SecondTicks } from '../sound/ticks.ts';

/** A little more than the longest stop: 2 s for the encoder and 6 s for the connection. */
const LAST_STOP_WAIT_MILLISECONDS = 10_000;

export type Leaving = {
  readonly stopAndLeave: (exitCode: number, why: string) => Promise<void>;
  readonly stopOnAnErrorNobodyExpected: (error: unknown) => void;
};

export type LeavingParts = {
  readonly host: Pick<CaptureHost, 'stopEverything'>;
  readonly thread: Pick<PublisherThread, 'end'>;
  readonly ticks: Pick<SecondTicks, 'stop'>;
  readonly capturesLog: Pick<CaptureLogWriter, 'close'>;
  readonly log: (line: string) => void;
};

export function createLeaving({ host, thread, ticks, capturesLog, log }: LeavingParts): Leaving {
  let isLeavingOnAnError = false;

  async function stopAndLeave(exitCode: number, why: string): Promise<void> {
    await host.stopEverything(why);
    await thread.end();
    ticks.stop();
    await capturesLog.close();
    // The open line to the main process would keep this one alive.
    process.exit(exitCode);
  }

  return {
    stopAndLeave,
    stopOnAnErrorNobodyExpected(error) {
      log(`the capture process is ending on an error it did not expect: ${traceOf(error)}`);
      // A second error means that the stop itself may be what fails.
      if (isLeavingOnAnError) process.exit(EXIT_CODE_ON_AN_ERROR);
      isLeavingOnAnError = true;
      setTimeout(() => process.exit(EXIT_CODE_ON_AN_ERROR), LAST_STOP_WAIT_MILLISECONDS);
      void stopAndLeave(EXIT_CODE_ON_AN_ERROR, 'an error nobody expected');
    },
  };
}
