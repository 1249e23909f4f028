/**
 * How long the sound has been too low, and how long it has been nothing but zeros. Levels are in
 * decibels below full scale, or null for a tenth of a second of zeros.
 */

export type LowLevelCount = {
  /** Takes the averages told during the tick. With none, the count stays as it was. */
  tick(averages: readonly (number | null)[]): void;
  forget(): void;
  hasBeenLowLongEnough(): boolean;
};

export type ZeroCount = {
  /** Takes the peaks told during the tick. */
  tick(samplesWereRead: boolean, peaks: readonly (number | null)[]): void;
  forget(): void;
  /** Once it holds, only sound ends it. */
  holds(): boolean;
};

const LOW_LEVEL_FLOOR_DB = -55;
const LOW_LEVEL_AFTER_TICKS = 30;
const ZERO_TICKS_BEFORE_SILENCED = 5;

export function createLowLevelCount(): LowLevelCount {
  let ticksLow = 0;
  return {
    tick(averages) {
      if (averages.length === 0) return;
      const isLow = averages.every((average) => average === null || average < LOW_LEVEL_FLOOR_DB);
      ticksLow = isLow ? ticksLow + 1 : 0;
    },
    forget: () => void (ticksLow = 0),
    hasBeenLowLongEnough: () => ticksLow >= LOW_LEVEL_AFTER_TICKS,
  };
}

export function createZeroCount(): ZeroCount {
  let ticksOfZeros = 0;
  let holds = false;

  function forget(): void {
    ticksOfZeros = 0;
    holds = false;
  }

  return {
    tick(samplesWereRead, peaks) {
      if (peaks.some((peak) => peak !== null)) {
        forget();
      } else if (!samplesWereRead || peaks.length === 0) {
        // Without a measurement it is not known whether there were zeros.
        ticksOfZeros = 0;
      } else {
        ticksOfZeros += 1;
        if (ticksOfZeros >= ZERO_TICKS_BEFORE_SILENCED) holds = true;
      }
    },
    forget,
    holds: () => holds,
  };
}
