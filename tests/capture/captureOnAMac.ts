/** The capture process as it runs on a Mac that has not slept since it started. */
import { runTheCaptureProcess } from '../../programs/capture/process/captureProcess.ts';
import { thisComputer } from '../../programs/shared/processes/computer.ts';

const SYSTEM_SAYS: Record<string, string> = {
  'kern.waketime': '{ sec = 0, usec = 0 } Thu Jan  1 01:00:00 1970',
  'kern.boottime': '{ sec = 1700000000, usec = 1 } Tue Nov 14 22:13:20 2023',
};

await runTheCaptureProcess({
  ...thisComputer,
  platform: 'darwin',
  run: async (program, programArguments, within) =>
    SYSTEM_SAYS[programArguments.at(-1) ?? ''] ??
    thisComputer.run(program, programArguments, within),
});
