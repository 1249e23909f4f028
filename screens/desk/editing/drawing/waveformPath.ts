/** The waveform as one path: a bar for each unit of its width, centred in a drawing 100 high. */

const MIDDLE = 50;
const HIGHEST = 96;
const LOWEST = 1;
const BAR_WIDTH = 0.8;

/**
 * `bars` are heights from 0 to 1. The path uses their square roots, so that quiet speech can be
 * seen beside loud.
 */
export function waveformPath(bars: readonly number[]): string {
  return bars
    .map((bar, index) => {
      const height = Math.max(LOWEST, Math.sqrt(bar) * HIGHEST);
      const top = (MIDDLE - height / 2).toFixed(1);
      return `M${index} ${top}h${BAR_WIDTH}v${height.toFixed(1)}h-${BAR_WIDTH}z`;
    })
    .join('');
}
