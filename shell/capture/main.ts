/** The entry of the capture process. */
import { traceOf } from '../shared/errors.ts';
import { runTheCaptureProcess } from './captureProcess.ts';

const EXIT_CODE_ON_A_FAILED_START = 1;

try {
  await runTheCaptureProcess();
} catch (error) {
  // The exit waits for the write: right after a write to a pipe it could cut it.
  process.stderr.write(`the capture process could not start: ${traceOf(error)}\n`, () =>
    process.exit(EXIT_CODE_ON_A_FAILED_START),
  );
}
