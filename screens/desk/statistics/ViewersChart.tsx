/*
 * Draws one bar for each day with viewers and a line of text for the day pointed at. The scale is
 * worked out from the year's peak, and its highest mark sets the height of the bars and of the
 * lines behind them. Moving, pressing and clicking all end in the same handler, which stores a
 * position in the list of days; that position marks the bar and picks the text.
 */
import { type MouseEvent, type ReactElement, useState } from 'react';
import type { ViewerDay, ViewerYear } from '../../vorbels/figures/liveViewers.ts';
import { shortDateInWords } from '../../words/days.ts';
import { inFigures } from './statisticsWords.ts';
import {
  barsFor,
  chartInWords,
  dayPointedAt,
  dayReadout,
  heightOf,
  scaleTicks,
  VIEWERS_CHART_HEIGHT as HEIGHT,
  VIEWERS_CHART_WIDTH as WIDTH,
} from './viewersChart.ts';

const CHART_HINT = "Point at a bar, or tap it, to see that day's viewers.";

/** `days` are the days of the year on which anyone listened. */
export function ViewersChart({
  year: { year, peak },
  days,
}: {
  year: ViewerYear;
  days: readonly ViewerDay[];
}): ReactElement | null {
  // A position in days and not a date. It must be declared before the early return below, since
  // hooks have to run in the same order on each render.
  const [chosen, setChosen] = useState<number | null>(null);
  const [first, last] = [days[0], days.at(-1)];
  // An empty list has no first or last date to print, and the width of a bar is found by dividing
  // by the number of days.
  if (!first || !last) return null;
  const ticks = scaleTicks(peak.viewers);
  // A peak of 7 gives the marks 0, 2, 4, 6 and 8, so top is 8 and a day with 4 viewers fills half
  // the height.
  const top = ticks.at(-1) ?? 1;
  const chosenDay = chosen === null ? undefined : days[chosen];

  // Measures against the whole drawing and not the bar under the pointer, so a low bar can be
  // chosen from the empty space above it.
  function choose({ clientX, currentTarget }: MouseEvent<SVGSVGElement>): void {
    setChosen(dayPointedAt(clientX, currentTarget.getBoundingClientRect(), days.length));
  }

  return (
    <figure className="chart">
      <figcaption>Viewers on each broadcast day</figcaption>
      <div className="chart__scale" aria-hidden="true">
        {ticks.toReversed().map((mark) => (
          <span key={mark}>{inFigures(mark)}</span>
        ))}
      </div>
      <svg
        className="chart__bars"
        viewBox={`0 0 ${WIDTH} ${HEIGHT}`}
        preserveAspectRatio="none"
        role="group"
        aria-label={chartInWords(year, days.length, peak)}
        onPointerMove={choose}
        onPointerDown={choose}
        onClick={choose}
      >
        {ticks.map((mark) => (
          <path
            key={mark}
            className="chart__line"
            d={`M0 ${HEIGHT - heightOf(mark, top)}h${WIDTH}`}
          />
        ))}
        {barsFor(days, top).map((bar, at) => (
          <rect
            key={bar.x}
            {...bar}
            role="img"
            aria-label={dayReadout(days[at] ?? first)}
            data-chosen={at === chosen || undefined}
          />
        ))}
      </svg>
      <p className="chart__ends" aria-hidden="true">
        <span>{shortDateInWords(first.date)}</span>
        <span>{shortDateInWords(last.date)}</span>
      </p>
      <p className="chart__day" aria-hidden="true">
        {chosenDay ? dayReadout(chosenDay) : CHART_HINT}
      </p>
    </figure>
  );
}
