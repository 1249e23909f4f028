/**
 * A version of a recording is told by the pieces of the original that it keeps. So there are two
 * times: the original's, and the version's own, in which the officer works. Both are in whole
 * milliseconds here.
 */

export type Stretch = { from: number; to: number };

/** `at` is where the piece begins in the version's own time. */
export type KeptPiece = Stretch & { at: number };

/** In rising order; null for the whole original, in which both times are the same. */
export type KeptPieces = readonly KeptPiece[] | null;

/** A time that was cut out is where the next kept piece begins. */
export function toVersionTime(originalTime: number, kept: KeptPieces): number {
  if (kept === null) return originalTime;
  for (const { from, to, at } of kept) {
    if (originalTime < from) return at;
    // The end belongs to the piece, so that a piece's own end is where it ends in the version.
    if (originalTime <= to) return originalTime - from + at;
  }
  return versionLength(kept);
}

export function toOriginalTime(versionTime: number, kept: KeptPieces): number {
  if (kept === null) return versionTime;
  for (const { from, to, at } of kept) {
    if (versionTime < at) return from;
    // What plays at a piece's end is the start of the next one.
    if (versionTime < at + to - from) return from + versionTime - at;
  }
  return kept.at(-1)?.to ?? versionTime;
}

export function isCutOutOfTheVersion(originalTime: number, kept: KeptPieces): boolean {
  return kept !== null && !kept.some(({ from, to }) => from <= originalTime && originalTime < to);
}

export function versionLength(kept: readonly KeptPiece[]): number {
  const last = kept.at(-1);
  return last === undefined ? 0 : last.at + last.to - last.from;
}

/** A stretch before the first piece that isn't part of the recording. */
export function leadIn(kept: KeptPieces): number {
  return kept?.[0]?.at ?? 0;
}

/** What the version plays between two of its own times, in the original's. */
export function keptPiecesBetween(from: number, to: number, kept: KeptPieces): Stretch[] {
  if (kept === null) return [{ from, to }];
  const played = kept.flatMap((piece) => {
    const start = Math.max(from, piece.at);
    const end = Math.min(to, piece.at + piece.to - piece.from);
    const toOriginal = piece.from - piece.at;
    return start < end ? [{ from: start + toOriginal, to: end + toOriginal }] : [];
  });
  return joinTouching(played);
}

export function joinTouching(stretches: readonly Stretch[]): Stretch[] {
  const joined: Stretch[] = [];
  for (const { from, to } of stretches) {
    const last = joined.at(-1);
    if (last?.to === from) last.to = to;
    else joined.push({ from, to });
  }
  return joined;
}

/** The two parts of a stretch are told apart by it. */
export function middleOf({ from, to }: Stretch): number {
  return (from + to) / 2;
}
