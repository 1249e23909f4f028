/** Turns a version's own times into the original's, and back. */
import type { KeptPiece, Span } from '../council/store.ts';

type Kept = readonly KeptPiece[] | null;

/** The stretches of the original that play between two times of a version. */
export function piecesBetween(from: number, to: number, kept: Kept): Span[] {
  if (kept === null) return [[from, to]];
  return kept.flatMap(([start, end, at]): Span[] => {
    const first = Math.max(from, at);
    const last = Math.min(to, at + end - start);
    return first < last ? [[start + first - at, start + last - at]] : [];
  });
}

export function inTheOriginal(time: number, kept: Kept): number {
  if (kept === null) return time;
  const piece = kept.findLast(([, , at]) => at <= time) ?? kept[0];
  return piece ? Math.min(piece[1], piece[0] + Math.max(0, time - piece[2])) : time;
}

/** A time that was cut out becomes the next piece's beginning; one after all pieces, the end. */
export function inTheVersion(time: number, kept: Kept): number {
  if (kept === null) return time;
  for (const [start, end, at] of kept) {
    if (time <= end) return at + Math.max(0, time - start);
  }
  const [start = 0, end = 0, at = 0] = kept.at(-1) ?? [];
  return at + end - start;
}
