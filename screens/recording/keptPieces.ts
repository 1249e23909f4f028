/**
 * A version of a recording keeps some pieces of the original. So a moment has two times: one in the
 * original, and one in the version, where the officer works. Both are in whole milliseconds here.
 */

export type Stretch = { from: number; to: number };

/** `at` is where the piece begins in the version. */
export type KeptPiece = Stretch & { at: number };

/**
 * The earliest piece comes first. Null means the whole original, in which both times are the same.
 */
export type KeptPieces = readonly KeptPiece[] | null;

/** A time that was cut out becomes the time at which the next kept piece begins. */
export function toVersionTime(originalTime: number, kept: KeptPieces): number {
  if (kept === null) return originalTime;
  for (const { from, to, at } of kept) {
    if (originalTime < from) return at;
    // A piece includes its end here, so that its last moment is not taken for a cut.
    if (originalTime <= to) return originalTime - from + at;
  }
  return versionLength(kept);
}

export function toOriginalTime(versionTime: number, kept: KeptPieces): number {
  if (kept === null) return versionTime;
  for (const { from, to, at } of kept) {
    if (versionTime < at) return from;
    // A piece doesn't include its end here, as what plays at that moment is the start of the next
    // one.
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

/** How long the version plays something else before its first piece, such as an opening. */
export function leadIn(kept: KeptPieces): number {
  return kept?.[0]?.at ?? 0;
}

/** The pieces of the original that the version plays between two of its times. */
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

/** The middle of a stretch, which says where it lies even when its ends are in different pieces. */
export function middleOf({ from, to }: Stretch): number {
  return (from + to) / 2;
}
