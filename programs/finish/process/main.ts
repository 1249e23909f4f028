/** The entry of the finishing process. */
import { runAsAChild } from '../../shared/processes/childProcess.ts';
import { runTheFinishingProcess } from './finishingProcess.ts';

await runAsAChild('finishing process', runTheFinishingProcess);
