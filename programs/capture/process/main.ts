/** The entry of the capture process. */
import { runAsAChild } from '../../shared/programs/childProcess.ts';
import { runTheCaptureProcess } from './captureProcess.ts';

await runAsAChild('capture process', runTheCaptureProcess);
