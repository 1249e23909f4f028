/** The entry of the application as officers have it. */
import { startTheApplication } from '../../application.ts';
import { createElectronRuntime } from './electronRuntime.ts';

startTheApplication(createElectronRuntime(import.meta.dirname), import.meta.dirname);
