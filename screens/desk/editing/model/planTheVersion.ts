/**
 * Plans a new version from what the officer has set: the pieces that it keeps of the version in
 * use, what it plays of the original, and where a spoken sentence replaces a pause.
 */
import {
  checkTheMarks,
  inOrder,
  rangesLeft,
  whatIsWrongWithTheCuts,
  type Refusal,
} from './cutRules.ts';
import { timeShown, type Mark } from '../../../recording/editingTimes.ts';
import {
  joinTouching,
  keptPiecesBetween,
  middleOf,
  toVersionTime,
  type KeptPieces,
  type Stretch,
} from '../../../recording/keptPieces.ts';
import { snapKeptPiecesToKeyFrames } from './keyFrames.ts';
import { pauseRunsIntoSentence, whatThePauseRunsInto } from './pauses.ts';

/** What a new version depends on in the version in use. */
export type VersionInUse = { kept: KeptPieces; sentencePauses: readonly Stretch[] };

export type VersionWanted = {
  /** Null when there is no recording to work on. */
  version: VersionInUse | null;
  startsAt: Mark;
  endsAt: Mark;
  /** The length that the player read from the file. */
  playerLength: number | null;
  /** The cuts, in the time of the version in use. */
  cuts: readonly Stretch[];
  /** The pauses to cut, in the original's time. */
  pauses: readonly Stretch[];
};

export type VersionPlan = {
  /** The pieces that it keeps, in the time of the version in use. */
  ranges: Stretch[];
  /** The same pieces as the new version plays them, in the original's time. */
  pieces: Stretch[];
  pauses: readonly Stretch[];
  /** Says for each gap between two pieces whether the spoken sentence plays there. */
  sentenceAfter: boolean[];
};

/** What had to be moved to where the picture can be cut, so that the editor can show it. */
export type Moved = {
  marks: { startMs: number; endMs: number } | null;
  /** Cuts that now end elsewhere. */
  cuts: { cut: Stretch; to: number }[];
  pauses: { pause: Stretch; to: number }[];
};

type Span = Stretch & { pause: Stretch | null; cut: Stretch | null };
type CutRun = Stretch & { last: Span };

export const MESSAGE_NO_RECORDING_TO_PLAY = 'This meeting has no recording to play yet.';

export function movedNote(milliseconds: number): string {
  return `Moved to ${timeShown(milliseconds)}, where the picture can be cut.`;
}

/**
 * Key frames are null for a recording without a picture. For one with a picture, they can take
 * minutes to find. So call this without them first: it refuses everything that the officer can put
 * right.
 */
export function planTheVersion(
  wanted: VersionWanted,
  keyFrames: readonly number[] | null,
): { plan: VersionPlan; moved: Moved } | Refusal {
  if (wanted.version === null) return { refusal: MESSAGE_NO_RECORDING_TO_PLAY };
  const { kept, sentencePauses } = wanted.version;
  const marks = checkTheMarks(wanted.startsAt, wanted.endsAt, wanted.playerLength, kept);
  if ('refusal' in marks) return marks;
  const { startMs, endMs } = marks;

  for (const pause of wanted.pauses) {
    const word = whatThePauseRunsInto(pause, kept, startMs, endMs);
    if (word !== null) return { refusal: pauseRunsIntoSentence(word, pause) };
  }
  const spans = [
    ...wanted.cuts.map((cut) => ({ ...cut, pause: null, cut })),
    ...wanted.pauses.map((pause) => ({
      from: toVersionTime(pause.from, kept),
      to: toVersionTime(pause.to, kept),
      pause,
      cut: null,
    })),
  ].toSorted(inOrder);
  const wrong = whatIsWrongWithTheCuts(startMs, endMs, spans, kept);
  if (wrong !== null) return { refusal: wrong };

  const runs = cutRuns(spans);
  const asSet = rangesLeft(startMs, endMs, spans);
  const snapped = snapKeptPiecesToKeyFrames(asSet, runs, kept, keyFrames ?? []);
  if (snapped.problem !== null) return { refusal: snapped.problem };
  const { ranges } = snapped;

  const pieces = joinTouching(ranges.flatMap(({ from, to }) => keptPiecesBetween(from, to, kept)));
  const gaps = gapsBetween(pieces);
  const left = wanted.pauses.find((pause) => !gaps.some((gap) => holds(gap, pause)));
  if (left !== undefined) {
    return {
      refusal: `The pause from ${timeShown(left.from)} to ${timeShown(left.to)} cannot be cut: the picture can only be cut at a key frame that leaves the middle of the pause in the recording. Untick it.`,
    };
  }
  // A sentence that the version in use already has stays when that version is cut again.
  const spoken = [...wanted.pauses, ...sentencePauses];
  return {
    plan: {
      ranges,
      pieces,
      pauses: wanted.pauses,
      sentenceAfter: whereTheSentencePlays(pieces, spoken),
    },
    moved: whatMoved(asSet, ranges, runs),
  };
}

/** Says for each gap between two pieces of the original whether a pause was cut there. */
export function whereTheSentencePlays(
  pieces: readonly Stretch[],
  pauses: readonly Stretch[],
): boolean[] {
  return gapsBetween(pieces).map((gap) => pauses.some((pause) => holds(gap, pause)));
}

function gapsBetween(pieces: readonly Stretch[]): Stretch[] {
  return pieces.slice(1).map(({ from }, index) => ({ from: pieces[index]?.to ?? from, to: from }));
}

/** Joins cuts and pauses that touch, as together they cut out one stretch. */
function cutRuns(spans: readonly Span[]): CutRun[] {
  const runs: CutRun[] = [];
  for (const span of spans) {
    const run = runs.at(-1);
    if (run?.to === span.from) {
      run.to = span.to;
      run.last = span;
    } else {
      runs.push({ from: span.from, to: span.to, last: span });
    }
  }
  return runs;
}

function holds(gap: Stretch, pause: Stretch): boolean {
  const middle = middleOf(pause);
  return gap.from <= middle && middle <= gap.to;
}

function whatMoved(
  asSet: readonly Stretch[],
  ranges: readonly Stretch[],
  runs: readonly CutRun[],
): Moved {
  const moved: Moved = { marks: null, cuts: [], pauses: [] };
  const startMs = ranges[0]?.from ?? 0;
  if (startMs !== asSet[0]?.from) moved.marks = { startMs, endMs: ranges.at(-1)?.to ?? startMs };
  for (const [index, { last }] of runs.entries()) {
    const to = ranges[index + 1]?.from;
    if (to === undefined || to === asSet[index + 1]?.from) continue;
    if (last.cut !== null) moved.cuts.push({ cut: last.cut, to });
    if (last.pause !== null) moved.pauses.push({ pause: last.pause, to });
  }
  return moved;
}
