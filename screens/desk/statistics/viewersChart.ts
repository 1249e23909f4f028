/** The shapes and words of the chart of viewers. The drawing is stretched to fit its box. */
import { countWord } from '../../words/times.ts';
import type { ViewerDay } from '../../vorbels/figures/liveViewers.ts';
import { shortDateInWords } from '../../words/days.ts';
import { countWords } from './statisticsWords.ts';

export const VIEWERS_CHART_WIDTH = 100;
export const VIEWERS_CHART_HEIGHT = 40;

const SCALE_MOST_STEPS = 5;
const GAP = 0.5;
/** With more bars than this, gaps would take most of the room. */
const MOST_BARS_WITH_GAPS = 60;

export type Bar = { x: number; y: number; width: number; height: number };

/** The marks of the scale, in round steps from 0 to the first one that is at least the peak. */
export function scaleTicks(peak: number): number[] {
  for (let power = 1; ; power *= 10) {
    for (const times of [1, 2, 5]) {
      const step = power * times;
      const steps = Math.max(1, Math.ceil(peak / step));
      if (steps <= SCALE_MOST_STEPS) {
        return Array.from({ length: steps + 1 }, (_, mark) => mark * step);
      }
    }
  }
}

export function heightOf(viewers: number, top: number): number {
  return (viewers / top) * VIEWERS_CHART_HEIGHT;
}

export function barsFor(days: readonly ViewerDay[], top: number): Bar[] {
  const slot = VIEWERS_CHART_WIDTH / days.length;
  const gap = days.length > MOST_BARS_WITH_GAPS ? 0 : GAP;
  return days.map(({ viewers }, at) => {
    const height = heightOf(viewers, top);
    return {
      x: at * slot,
      y: VIEWERS_CHART_HEIGHT - height,
      width: Math.max(0, slot - gap),
      height,
    };
  });
}

/** Which of the days the pointer is at, counted from 0. */
export function dayPointedAt(
  pointer: number,
  box: { left: number; width: number },
  days: number,
): number {
  const share = box.width === 0 ? 0 : (pointer - box.left) / box.width;
  return Math.min(days - 1, Math.max(0, Math.floor(share * days)));
}

export function dayReadout({ date, viewers }: ViewerDay): string {
  return `${shortDateInWords(date)}: ${countWords(viewers, 'viewer', 'viewers')}`;
}

export function chartInWords(year: number, days: number, peak: ViewerDay): string {
  return `Daily viewers in ${year}: ${countWord(days, 'broadcast day')}, busiest ${peak.viewers} on ${shortDateInWords(peak.date)}.`;
}
