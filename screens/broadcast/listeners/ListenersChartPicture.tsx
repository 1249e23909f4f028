import type { ReactElement } from 'react';
import { LISTENERS_WORDS, listenersDescribed, nowAndMostLine } from '../words/listeners.ts';
import { londonClock } from '../../words/times.ts';
import { asPoints, CHART_BOX, type ListenersChart } from './listenersChart.ts';

export function ListenersChartPicture({ chart }: { chart: ListenersChart }): ReactElement {
  const { line, most, grid, marks, began } = chart;
  const { width, height, left, right, floor } = CHART_BOX;
  const points = asPoints(line);
  return (
    <figure className="listeners-chart">
      <figcaption>{nowAndMostLine(chart)}</figcaption>
      <svg viewBox={`0 0 ${width} ${height}`} role="img" aria-label={listenersDescribed(chart)}>
        {grid.map(({ viewers, y }) => (
          <g key={viewers}>
            <path
              className={viewers === 0 ? 'listeners-chart__floor' : 'listeners-chart__grid'}
              d={`M${left} ${y}H${right}`}
            />
            <text x="28" y={y + 4} textAnchor="end">
              {viewers}
            </text>
          </g>
        ))}
        <polygon
          className="listeners-chart__area"
          points={`${left},${floor} ${points} ${line.at(-1)?.x.toFixed(1)},${floor}`}
        />
        <polyline className="listeners-chart__line" points={points} />
        <circle cx={most.x} cy={most.y} r="4" />
        {marks.map(({ x, label }, place) => (
          <g key={place}>
            <path className="listeners-chart__floor" d={`M${x.toFixed(1)} ${floor}v12`} />
            <text x={x} y="185" textAnchor="middle">
              {label}
            </text>
          </g>
        ))}
        <text x={left} y="212">
          {londonClock(began)}
        </text>
        <text x={right} y="212" textAnchor="end">
          {LISTENERS_WORDS.now}
        </text>
      </svg>
      {marks.length > 0 && <p className="small">{LISTENERS_WORDS.marks}</p>}
    </figure>
  );
}
