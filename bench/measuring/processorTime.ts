/** What Linux has charged programs and their main threads for, in milliseconds. */
import { readFileSync } from 'node:fs';

/** Linux counts in these, whatever the machine. */
const MILLISECONDS_IN_A_TICK = 10;

export const processorTime = (processId: number) => timeIn(`/proc/${processId}/stat`);
export const processorTimeOfTheMainThread = (processId: number) =>
  timeIn(`/proc/${processId}/task/${processId}/stat`);

/** The program's own and the system's for it: fields 14 and 15. */
function timeIn(path: string): number {
  const fields = readFileSync(path, 'utf8')
    .replace(/^.*\) /s, '')
    .split(' ');
  return (Number(fields[11]) + Number(fields[12])) * MILLISECONDS_IN_A_TICK;
}
