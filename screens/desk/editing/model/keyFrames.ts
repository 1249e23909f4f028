/**
 * When a recording has a picture, a piece can begin only at a key frame. Key frames are in the
 * original's time.
 */
import { timeShown } from '../../../recording/editingTimes.ts';
import {
  toOriginalTime,
  toVersionTime,
  type KeptPieces,
  type Stretch,
} from '../../../recording/keptPieces.ts';

/**
 * The last key frame at or before the time, or else the first. Without key frames, the time itself.
 */
function nearestKeyFrame(originalTime: number, keyFrames: readonly number[]): number {
  if (keyFrames.length === 0) return originalTime;
  let nearest = -Infinity;
  let first = Infinity;
  for (const frame of keyFrames) {
    first = Math.min(first, frame);
    if (frame <= originalTime) nearest = Math.max(nearest, frame);
  }
  return nearest === -Infinity ? first : nearest;
}

export function snapToKeyFrame(
  versionTime: number,
  kept: KeptPieces,
  keyFrames: readonly number[],
): number {
  const original = toOriginalTime(versionTime, kept);
  const frame = nearestKeyFrame(original, keyFrames);
  return frame === original ? versionTime : toVersionTime(frame, kept);
}

/** `cutOut` are the stretches between the ranges. Only the start of a range moves. */
export function snapKeptPiecesToKeyFrames(
  ranges: readonly Stretch[],
  cutOut: readonly Stretch[],
  kept: KeptPieces,
  keyFrames: readonly number[],
): { ranges: Stretch[]; problem: string | null } {
  const moved = ranges.map(({ from, to }) => ({ from: snapToKeyFrame(from, kept, keyFrames), to }));
  const tooShort = cutOut.findIndex((_, cut) => {
    const [before, after] = moved.slice(cut, cut + 2);
    return before !== undefined && after !== undefined && after.from <= before.to;
  });
  const run = cutOut[tooShort];
  const start = moved[tooShort + 1]?.from;
  if (run === undefined || start === undefined) return { ranges: moved, problem: null };
  return {
    ranges: moved,
    problem: `The cut from ${timeShown(run.from)} to ${timeShown(run.to)} cannot be made: the picture can only be cut at ${timeShown(start)}, which is not after where the cut starts. Make the cut longer.`,
  };
}
