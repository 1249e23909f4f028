/** What the bar of changes shows of a new version. Times are those of the version in use. */
import type { Stretch } from '../../../recording/keptPieces.ts';

export type Span = Stretch & { isPause: boolean };

export const BAR_WIDTH = 1000;

export function placeOnTheBar(milliseconds: number, lengthMs: number): number {
  return (Math.min(Math.max(milliseconds, 0), lengthMs) / lengthMs) * BAR_WIDTH;
}

/** The length that is kept. Where spans overlap, that time is cut only once. */
export function keptLength(startMs: number, endMs: number, spans: readonly Stretch[]): number {
  let kept = endMs - startMs;
  let cutUpTo = startMs;
  for (const { from, to } of spans.toSorted((one, other) => one.from - other.from)) {
    const cutFrom = Math.max(from, cutUpTo);
    const cutTo = Math.min(to, endMs);
    if (cutTo <= cutFrom) continue;
    kept -= cutTo - cutFrom;
    cutUpTo = cutTo;
  }
  return Math.max(0, kept);
}
