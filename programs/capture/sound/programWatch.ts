/**
 * Notices a running program that gives nothing. Ticks are counted, as by a clock a sleep would look
 * like silence.
 */

export type ProgramWatch = {
  readonly hasGivenAnything: boolean;
  readonly quietTicks: number;
};

/** One quiet tick may be chance; two are over a second of nothing. */
const QUIET_TICKS_ONCE_IT_HAS_GIVEN = 2;
/** Opening an input takes seconds, and more while the system asks for the microphone. */
export const QUIET_TICKS_WHILE_IT_BEGINS = 10;

export function newProgramWatch(): ProgramWatch {
  return { hasGivenAnything: false, quietTicks: 0 };
}

export function afterATick(watch: ProgramWatch, gaveSinceTheLastTick: boolean): ProgramWatch {
  if (gaveSinceTheLastTick) return { hasGivenAnything: true, quietTicks: 0 };
  return { ...watch, quietTicks: watch.quietTicks + 1 };
}

export function givesNothing(watch: ProgramWatch): boolean {
  const limit = watch.hasGivenAnything
    ? QUIET_TICKS_ONCE_IT_HAS_GIVEN
    : QUIET_TICKS_WHILE_IT_BEGINS;
  return watch.quietTicks >= limit;
}
