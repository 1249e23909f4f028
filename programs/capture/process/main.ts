/** The entry of the capture process. */
import { runAsAChild } from '../../shared/processes/childProcess.ts';
import { runTheCaptureProcess } from './captureProcess.ts';

await runAsAChild('capture process', runTheCaptureProcess);
