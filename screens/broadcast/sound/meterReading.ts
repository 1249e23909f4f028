/** Works out what the level meter shows in each frame. */

export const METER_FLOOR_DECIBELS = -60;
export const METER_TOP_DECIBELS = 0;
const FALLS_BY_DECIBELS_A_SECOND = 28;
const MARK_HELD_MILLISECONDS = 1000;

/** The levels are in decibels. The mark shows the loudest recent moment. */
export type MeterReading = { bar: number; mark: number; markHeldFor: number };

/** The bar rises at once and falls slowly, so that the eye can follow it. */
export function nextMeterReading(
  last: MeterReading | null,
  peak: number,
  elapsedMilliseconds: number,
): MeterReading {
  const now = withinTheMeter(peak);
  if (last === null) return { bar: now, mark: now, markHeldFor: MARK_HELD_MILLISECONDS };
  const bar = Math.max(now, last.bar - fallIn(elapsedMilliseconds));
  if (bar > last.mark) return { bar, mark: bar, markHeldFor: MARK_HELD_MILLISECONDS };
  const fallingFor = Math.max(0, elapsedMilliseconds - last.markHeldFor);
  return {
    bar,
    mark: Math.max(bar, last.mark - fallIn(fallingFor)),
    markHeldFor: Math.max(0, last.markHeldFor - elapsedMilliseconds),
  };
}

/** Gives per cent, from the meter's lowest level to its highest. */
export function acrossTheMeter(decibels: number): number {
  const span = METER_TOP_DECIBELS - METER_FLOOR_DECIBELS;
  return ((withinTheMeter(decibels) - METER_FLOOR_DECIBELS) / span) * 100;
}

export type SoundLevelWord = 'Silent' | 'Quiet' | 'Good' | 'Loud';

/** The middle of each word's range. Screen readers are only told when the word changes. */
export const LEVEL_WORD_POINTS: Readonly<Record<SoundLevelWord, number>> = {
  Silent: -60,
  Quiet: -50,
  Good: -23,
  Loud: -3,
};

export function soundLevelWord({ peak, average }: { peak: number; average: number }) {
  if (peak >= -6) return 'Loud';
  if (average < -60) return 'Silent';
  return average < -40 ? 'Quiet' : 'Good';
}

function fallIn(milliseconds: number): number {
  return (FALLS_BY_DECIBELS_A_SECOND * milliseconds) / 1000;
}

function withinTheMeter(decibels: number): number {
  if (Number.isNaN(decibels)) return METER_FLOOR_DECIBELS;
  return Math.min(METER_TOP_DECIBELS, Math.max(METER_FLOOR_DECIBELS, decibels));
}
