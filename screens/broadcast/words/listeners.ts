/** Words for the number of listeners, now and since the meeting began. */
import { mostListeners } from '../listeners/listenerHistory.ts';
import { londonClock } from '../../words/times.ts';

export const LISTENERS_WORDS = {
  /** Screen readers say this after the number. */
  showThem: 'listeners now. Show the listeners since the start',
  sinceTheStart: 'Listeners since the start',
  now: 'now',
  close: 'Close',
  marks: 'The numbers under the line are the agenda items, where each was started.',
} as const;

export function minutesAgo(minutes: number): string {
  return `${minutes} min ago`;
}

type Counted = {
  first: number;
  last: number;
  began: number;
  most: { viewers: number; at: number };
};

export function nowAndMostLine({ last, most }: Counted): string {
  return `Now ${last} · Most ${most.viewers}, at ${londonClock(most.at)}`;
}

/** Describes the chart for people who can't see it. */
export function listenersDescribed({ began, first, last, most }: Counted): string {
  return `Listeners since ${londonClock(began)}: ${first} at the start, ${most.viewers} at most at ${londonClock(most.at)}, ${last} now.`;
}

const TREND_MINUTES = 10;

/** Gives, for example, "Up 5 in the last 10 minutes · most 38". */
export function listenersTrend(trend: readonly { viewers: number }[]): string | null {
  const last = trend.at(-1);
  if (last === undefined) return null;
  const most = mostListeners(trend).viewers;
  const minutes = Math.min(TREND_MINUTES, trend.length - 1);
  const then = trend.at(-1 - minutes);
  if (minutes === 0 || then === undefined) return `Most ${most}`;
  const change = last.viewers - then.viewers;
  const moved = change === 0 ? 'No change' : `${change > 0 ? 'Up' : 'Down'} ${Math.abs(change)}`;
  const since = minutes === 1 ? 'in the last 1 minute' : `in the last ${minutes} minutes`;
  return `${moved} ${since} · most ${most}`;
}
