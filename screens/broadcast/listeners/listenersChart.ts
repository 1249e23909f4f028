/** Places everything in the two drawings of the listeners. */
import type { AgendaMark } from '../agenda/startedItems.ts';
import { type ListenersThen, mostListeners } from './listenerHistory.ts';

export type Point = { x: number; y: number };

const ONE_MINUTE_MILLISECONDS = 60_000;
/**
 * In these drawings y grows downwards. `floor` is the y of zero listeners, and what lies below it
 * is outside the plot.
 */
export const CHART_BOX = { width: 640, height: 220, left: 36, right: 632, floor: 160 };
/**
 * The top grid line therefore stands at 160 - 144 = 16.
 */
const CHART_HEIGHT = 144;
/** Labels that are nearer to each other than this would overlap. */
const LABELS_APART = 18;

/** The small drawing of the last half hour, beside the number. */
export function trendPoints(trend: readonly { viewers: number }[]): Point[] {
  // Points run from x 2 to 118, and from y 3 for the highest count to y 30 for zero. A single
  // sample, or a highest count of 0, would divide zero by zero, so these have fixed places.
  const most = mostListeners(trend).viewers;
  return trend.map(({ viewers }, place) => ({
    x: trend.length === 1 ? 120 : 2 + (place / (trend.length - 1)) * 116,
    y: most === 0 ? 30 : 3 + (1 - viewers / most) * 27,
  }));
}

export type ListenersChart = {
  line: Point[];
  most: ListenersThen & Point;
  /** The highest line first. */
  grid: { viewers: number; y: number }[];
  marks: { x: number; label: string | null }[];
  began: number;
  /**
   * `first` and `last` are numbers of viewers, whereas `began` is a time in milliseconds.
   */
  first: number;
  last: number;
};

/** Gives null when there are no samples. */
export function listenersChart(
  samples: readonly ListenersThen[],
  agendaStarts: readonly AgendaMark[],
  broadcastStart: number | null,
): ListenersChart | null {
  // The samples must be in order of time, as the two ends set the width of the chart.
  const [first, last] = [samples[0], samples.at(-1)];
  if (first === undefined || last === undefined) return null;
  const began = first.at;
  // A single sample would otherwise give a width of no time, and `across` would divide by zero.
  const end = Math.max(last.at, began + ONE_MINUTE_MILLISECONDS);
  const { viewers, place } = mostListeners(samples);
  // A multiple of four keeps the middle grid line a whole number: 9 viewers give lines at 12, 6
  // and 0.
  const top = Math.max(4, Math.ceil(viewers / 4) * 4);

  const { left, right, floor } = CHART_BOX;
  const across = (at: number) => left + ((at - began) / (end - began)) * (right - left);
  const down = (count: number) => floor - (count / top) * CHART_HEIGHT;
  const line = samples.map((sample) => ({ x: across(sample.at), y: down(sample.viewers) }));
  // Marks up to a minute outside the chart are moved to its nearer edge. The sorting matters,
  // because crowded labels are found by going from left to right.
  const starts = agendaStarts
    .filter(
      ({ at }) => at >= began - ONE_MINUTE_MILLISECONDS && at <= end + ONE_MINUTE_MILLISECONDS,
    )
    .filter(({ at }) => broadcastStart === null || at >= broadcastStart)
    .toSorted((one, other) => one.at - other.at)
    .map(({ at, label }) => ({ x: across(Math.min(Math.max(at, began), end)), label }));
  return {
    line,
    most: { ...(samples[place] ?? first), ...(line[place] ?? { x: left, y: floor }) },
    grid: [top, top / 2, 0].map((count) => ({ viewers: count, y: down(count) })),
    marks: withoutCrowdedLabels(starts),
    began,
    first: first.viewers,
    last: last.viewers,
  };
}

function withoutCrowdedLabels(
  marks: readonly { x: number; label: string }[],
): ListenersChart['marks'] {
  // Holds the x of the last label shown, not of the last mark. Marks at 36, 46 and 60 keep the
  // first and third labels, as 60 is 24 away from 36.
  let labelledTo = -Infinity;
  return marks.map(({ x, label }) => {
    if (x - labelledTo < LABELS_APART) return { x, label: null };
    labelledTo = x;
    return { x, label };
  });
}

/**
 * Writes the form that the `points` attribute of an SVG line takes, such as "36.0,160.0
 * 632.0,16.0".
 */
export function asPoints(points: readonly Point[]): string {
  return points.map(({ x, y }) => `${x.toFixed(1)},${y.toFixed(1)}`).join(' ');
}
