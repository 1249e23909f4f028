/** The listeners of a meeting since it began, gathered from the half hours that vorbels tells of. */
import type { ListenerSample } from '../../vorbels/broadcasts/monitor.ts';

export type ListenersThen = { at: number; viewers: number };

const ONE_MINUTE_MILLISECONDS = 60_000;

/** One for each time, the later answer holding. */
export function mergeListenerHistory(
  history: readonly ListenersThen[],
  trend: readonly ListenerSample[],
): ListenersThen[] {
  const all = new Map([...history, ...timed(trend)].map(({ at, viewers }) => [at, viewers]));
  return [...all].map(([at, viewers]) => ({ at, viewers })).toSorted((a, b) => a.at - b.at);
}

/** Without those of an earlier broadcast. vorbels samples by the minute, so the first minute counts. */
export function sinceTheStart(
  history: readonly ListenersThen[],
  broadcastStart: number | null,
): readonly ListenersThen[] {
  if (broadcastStart === null) return history;
  const from = broadcastStart - (broadcastStart % ONE_MINUTE_MILLISECONDS);
  return history.filter(({ at }) => at >= from);
}

/** Without those whose time can't be read. */
export function timed(trend: readonly ListenerSample[]): ListenersThen[] {
  return trend
    .map(({ sampledAt, viewers }) => ({ at: Date.parse(sampledAt), viewers }))
    .filter(({ at }) => !Number.isNaN(at));
}

/** Where the most listeners were reached first. */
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
