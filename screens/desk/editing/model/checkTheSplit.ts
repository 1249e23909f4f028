/**
 * Checks whether a recording can be split between two meetings at a point, and finds the exact
 * place.
 */
import { whatIsWrongWithTheCuts, type Refusal } from './cutRules.ts';
import { millisecondsOf, type Mark } from '../../../recording/editingTimes.ts';
import {
  keptPiecesBetween,
  versionLength,
  type KeptPieces,
  type Stretch,
} from '../../../recording/keptPieces.ts';
import { snapToKeyFrame } from './keyFrames.ts';
import { MESSAGE_NO_RECORDING_TO_PLAY, type VersionInUse } from './planTheVersion.ts';

export type SplitWanted = {
  version: Pick<VersionInUse, 'kept'> | null;
  splitAt: Mark;
  playerLength: number | null;
  cuts: readonly Stretch[];
  pauses: readonly Stretch[];
};

const SHORTEST_PART_MILLISECONDS = 1000;

/** The point as the officer set it, before the key frames are known. */
export function readTheSplitPoint({
  version,
  splitAt,
  playerLength,
  cuts,
  pauses,
}: SplitWanted): { kept: KeptPieces; asked: number; endMs: number } | Refusal {
  if (version === null) return { refusal: MESSAGE_NO_RECORDING_TO_PLAY };
  if (cuts.length + pauses.length > 0) {
    return { refusal: 'Save the cuts and ticked pauses, or take them off, before splitting.' };
  }
  const asked = millisecondsOf(splitAt);
  if (asked === null)
    return { refusal: 'Give the split as hours, minutes and seconds, such as 0:32:10.' };
  const { kept } = version;
  const endMs = kept === null ? playerLength : versionLength(kept);
  if (endMs === null)
    return { refusal: 'The length of this recording is not known yet, so it cannot be split.' };
  return asked > endMs ? { refusal: 'That is after the recording ends.' } : { kept, asked, endMs };
}

/**
 * Times are those of the version in use. `moved` is true when the picture can't be cut exactly at
 * the point.
 */
export function checkTheSplit(
  wanted: SplitWanted,
  keyFrames: readonly number[] | null,
): { atMs: number; endMs: number; moved: boolean } | Refusal {
  const point = readTheSplitPoint(wanted);
  if ('refusal' in point) return point;
  const { kept, asked, endMs } = point;
  const atMs = snapToKeyFrame(asked, kept, keyFrames ?? []);
  const parts: Stretch[] = [
    { from: 0, to: atMs },
    { from: atMs, to: endMs },
  ];
  const played = parts.map(({ from, to }) =>
    keptPiecesBetween(from, to, kept).reduce((sum, piece) => sum + piece.to - piece.from, 0),
  );
  if (Math.min(...played) < SHORTEST_PART_MILLISECONDS) {
    return { refusal: 'Each part must be at least a second long.' };
  }
  for (const { from, to } of parts) {
    const wrong = whatIsWrongWithTheCuts(from, to, [], kept);
    if (wrong !== null) return { refusal: wrong };
  }
  return { atMs, endMs, moved: atMs !== asked };
}
