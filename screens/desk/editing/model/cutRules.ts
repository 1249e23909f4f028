/** The rules that a new version must keep, with the sentence for each one that is broken. */
import { millisecondsOf, timeShown, type Mark } from '../../../recording/editingTimes.ts';
import {
  joinTouching,
  keptPiecesBetween,
  leadIn,
  toVersionTime,
  versionLength,
  type KeptPieces,
  type Stretch,
} from '../../../recording/keptPieces.ts';

export type Refusal = { refusal: string };

/** The shortest that a version may be, and each piece that is kept or cut out. */
export const SHORTEST_MILLISECONDS = 1000;
/** How much longer than its pieces a player may read a version to be. */
const END_PAST_THE_LENGTH_MILLISECONDS = 2000;

export function checkTheMarks(
  startsAt: Mark,
  endsAt: Mark,
  playerLength: number | null,
  kept: KeptPieces,
): { startMs: number; endMs: number } | Refusal {
  const startMs = millisecondsOf(startsAt);
  if (startMs === null)
    return { refusal: 'Give the start as hours, minutes and seconds, such as 0:12:30.' };
  let endMs = millisecondsOf(endsAt);
  if (endMs === null)
    return { refusal: 'Give the end as hours, minutes and seconds, such as 1:02:05.' };
  if (playerLength !== null && Math.max(startMs, endMs) > playerLength) {
    return { refusal: 'That is after the recording ends.' };
  }
  if (kept !== null && kept.length > 0) {
    const past = endMs - versionLength(kept);
    if (past > 0 && past <= END_PAST_THE_LENGTH_MILLISECONDS) endMs -= past;
  }
  if (startMs >= endMs) return { refusal: 'The start must be before the end.' };
  if (endMs - startMs < SHORTEST_MILLISECONDS) {
    return { refusal: 'The new version must be at least one second long.' };
  }
  return { startMs, endMs };
}

/** Says what is wrong, or null. Times are those of the version in use. */
export function whatIsWrongWithTheCuts(
  start: number,
  end: number,
  cuts: readonly Stretch[],
  kept: KeptPieces,
): string | null {
  const sorted = cuts.toSorted(inOrder);
  const recordingBegins = leadIn(kept);
  if (
    (start > 0 && start < recordingBegins) ||
    end <= recordingBegins ||
    sorted.some(({ from }) => from < recordingBegins)
  ) {
    return 'The start of this version, before the recording begins, cannot be cut. A new version saved from here starts without it.';
  }
  for (const [index, cut] of sorted.entries()) {
    const wrong = whatIsWrongWithTheCut(cut, sorted[index - 1] ?? null, start, end);
    if (wrong !== null) return wrong;
  }
  const tooShort = rangesLeft(start, end, sorted)
    .flatMap((range) => keptPiecesBetween(range.from, range.to, kept))
    .find(({ from, to }) => to - from < SHORTEST_MILLISECONDS);
  if (tooShort === undefined) return null;
  const [from, to] = [tooShort.from, tooShort.to].map((time) =>
    timeShown(toVersionTime(time, kept)),
  );
  return `The piece kept from ${from} to ${to} would be under a second long.`;
}

/** The pieces that are left between the cuts, which must be sorted and not overlap. */
export function rangesLeft(start: number, end: number, cuts: readonly Stretch[]): Stretch[] {
  const cutOut = joinTouching(cuts);
  const starts = [start, ...cutOut.map(({ to }) => to)];
  const ends = [...cutOut.map(({ from }) => from), end];
  return starts.map((from, index) => ({ from, to: ends[index] ?? end }));
}

export function inOrder(one: Stretch, other: Stretch): number {
  return one.from - other.from || one.to - other.to;
}

function whatIsWrongWithTheCut(
  { from, to }: Stretch,
  before: Stretch | null,
  start: number,
  end: number,
): string | null {
  const cut = inWords({ from, to });
  if (from >= to) return `The cut ${cut} must start before it ends.`;
  if (to - from < SHORTEST_MILLISECONDS)
    return 'Each piece cut out must be at least a second long.';
  // The recording rarely ends on a whole second. An officer who types the time that is shown means
  // the end itself.
  const startsWithIt = timeShown(from) === timeShown(start);
  const endsWithIt = timeShown(to) === timeShown(end);
  if ((from < start && !startsWithIt) || (to > end && !endsWithIt))
    return `The cut ${cut} is not between Starts at and Ends at.`;
  if (startsWithIt)
    return `The cut ${cut} starts at Starts at. Set Starts at to ${timeShown(to)} instead.`;
  if (endsWithIt)
    return `The cut ${cut} ends at Ends at. Set Ends at to ${timeShown(from)} instead.`;
  if (before !== null && before.to > from) {
    return `The cuts ${inWords(before)} and ${cut} overlap.`;
  }
  return null;
}

function inWords({ from, to }: Stretch): string {
  return `from ${timeShown(from)} to ${timeShown(to)}`;
}
