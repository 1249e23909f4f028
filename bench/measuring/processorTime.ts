/**
 * The processor time that programs and their main threads have used, in milliseconds, as Linux
 * counts it.
 */
import { readFileSync } from 'node:fs';

/** Linux counts processor time in ticks of this length on every machine. */
const MILLISECONDS_IN_A_TICK = 10;

export const processorTime = (processId: number) => timeIn(`/proc/${processId}/stat`);
export const processorTimeOfTheMainThread = (processId: number) =>
  timeIn(`/proc/${processId}/task/${processId}/stat`);

/** Adds the program's own time and the system's for it: fields 14 and 15. */
function timeIn(path: string): number {
  const fields = readFileSync(path, 'utf8')
    .replace(/^.*\) /s, '')
    .split(' ');
  return (Number(fields[11]) + Number(fields[12])) * MILLISECONDS_IN_A_TICK;
}
