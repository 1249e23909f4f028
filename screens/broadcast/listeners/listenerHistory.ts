/**
 * The number of listeners since the meeting began. vorbels only gives the last half hour, so the
 * answers are put together here.
 */
import type { ListenerSample } from '../../vorbels/broadcasts/monitor.ts';

export type ListenersThen = { at: number; viewers: number };

const ONE_MINUTE_MILLISECONDS = 60_000;

/** If both have a sample of the same time, the later answer's counts. */
export function mergeListenerHistory(
  history: readonly ListenersThen[],
  trend: readonly ListenerSample[],
): ListenersThen[] {
  const all = new Map([...history, ...timed(trend)].map(({ at, viewers }) => [at, viewers]));
  return [...all].map(([at, viewers]) => ({ at, viewers })).toSorted((a, b) => a.at - b.at);
}

/**
 * Leaves out samples of an earlier broadcast. vorbels samples each minute, so the whole first
 * minute counts.
 */
export function sinceTheStart(
  history: readonly ListenersThen[],
  broadcastStart: number | null,
): readonly ListenersThen[] {
  if (broadcastStart === null) return history;
  const from = broadcastStart - (broadcastStart % ONE_MINUTE_MILLISECONDS);
  return history.filter(({ at }) => at >= from);
}

/** Leaves out samples whose time can't be read. */
export function timed(trend: readonly ListenerSample[]): ListenersThen[] {
  return trend
    .map(({ sampledAt, viewers }) => ({ at: Date.parse(sampledAt), viewers }))
    .filter(({ at }) => !Number.isNaN(at));
}

/** Gives the first sample with the most listeners. */
export function mostListeners(samples: readonly { viewers: number }[]): {
  viewers: number;
  place: number;
} {
  const viewers = Math.max(0, ...samples.map((sample) => sample.viewers));
  return {
    viewers,
    place: Math.max(
      0,
      samples.findIndex((sample) => sample.viewers === viewers),
    ),
  };
}
