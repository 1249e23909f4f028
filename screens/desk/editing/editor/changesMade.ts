/**
 * The officer's unsaved changes: where the new version starts and ends, the pieces to cut out and
 * the pauses that are ticked. Pauses are in the original's time, and everything else in that of the
 * version in use.
 */
import {
  checkTheMarks,
  inOrder,
  SHORTEST_MILLISECONDS,
  whatIsWrongWithTheCuts,
  type Refusal,
} from '../model/cutRules.ts';
import { markAt, markTyped, millisecondsOf, type Mark } from '../../../recording/editingTimes.ts';
import {
  joinTouching,
  keptPiecesBetween,
  leadIn,
  toOriginalTime,
  toVersionTime,
  versionLength,
  type KeptPieces,
  type Stretch,
} from '../../../recording/keptPieces.ts';
import { pausesInTheVersion, whatThePauseRunsInto } from '../model/pauses.ts';
import { movedNote, type Moved } from '../model/planTheVersion.ts';

export type CutToMake = Stretch & {
  /** A sentence that the cut's end was moved to where the picture can be cut. */
  movedNote: string | null;
};

export type ChangesMade = {
  startsAt: Mark;
  endsAt: Mark;
  marksNote: string | null;
  /** The earliest first. No cut touches the next. */
  cuts: readonly CutToMake[];
  /** The cut that the officer is typing. */
  cutFrom: Mark;
  cutTo: Mark;
  /** Why the last cut was not added, or the last pause not ticked. */
  cutMessage: string | null;
  /** The ticked pauses, in the original's time. */
  pausesTicked: readonly Stretch[];
  /** A sentence for a pause whose end was moved, by the pause's `keyOf`. */
  pauseNotes: ReadonlyMap<string, string>;
};

/** The version that the changes are made to. */
export type ChangedVersion = {
  kept: KeptPieces;
  /** The length that the player read from the file. */
  lengthMs: number | null;
};

export type TimeField = 'startsAt' | 'endsAt' | 'cutFrom' | 'cutTo';

const CUTS_AT_MOST = 99;
const NO_NOTES: ReadonlyMap<string, string> = new Map();

export const NO_CHANGES: ChangesMade = {
  startsAt: markAt(0),
  endsAt: markTyped(''),
  marksNote: null,
  cuts: [],
  cutFrom: markTyped(''),
  cutTo: markTyped(''),
  cutMessage: null,
  pausesTicked: [],
  pauseNotes: NO_NOTES,
};

export function keyOf({ from, to }: Stretch): string {
  return `${from}-${to}`;
}

export function isTicked({ pausesTicked }: ChangesMade, pause: Stretch): boolean {
  return pausesTicked.some((ticked) => keyOf(ticked) === keyOf(pause));
}

export function setTime(changes: ChangesMade, field: TimeField, mark: Mark): ChangesMade {
  const isOfTheVersion = field === 'startsAt' || field === 'endsAt';
  return { ...changes, [field]: mark, ...(isOfTheVersion && { marksNote: null }) };
}

/** The end keeps its milliseconds. In whole seconds, each save would trim the recording's end. */
export function fillInTheEnd(changes: ChangesMade, lengthMs: number): ChangesMade {
  return changes.endsAt.text === '' ? { ...changes, endsAt: markAt(lengthMs) } : changes;
}

export function addTheCut(changes: ChangesMade, version: ChangedVersion): ChangesMade {
  const cut = readTheCut(changes, version);
  if ('refusal' in cut) return { ...changes, cutMessage: cut.refusal };
  return {
    ...changes,
    cuts: joinTouching([...changes.cuts, cut].toSorted(inOrder)).map(withoutANote),
    cutFrom: markTyped(''),
    cutTo: markTyped(''),
    cutMessage: null,
    pauseNotes: NO_NOTES,
  };
}

export function removeTheCut(changes: ChangesMade, cut: Stretch): ChangesMade {
  const cuts = changes.cuts.filter((made) => keyOf(made) !== keyOf(cut));
  return withoutMovedNotes({ ...changes, cuts });
}

export function untickThePause(changes: ChangesMade, pause: Stretch): ChangesMade {
  const pausesTicked = changes.pausesTicked.filter((ticked) => keyOf(ticked) !== keyOf(pause));
  return withoutMovedNotes({ ...changes, pausesTicked });
}

/**
 * A pause that runs into the new start or end is ticked all the same, with a sentence beside it
 * that says so.
 */
export function tickThePause(
  changes: ChangesMade,
  pause: Stretch,
  version: ChangedVersion,
): ChangesMade {
  const before = withoutMovedNotes(changes);
  const marks = checkTheMarks(changes.startsAt, changes.endsAt, version.lengthMs, version.kept);
  if ('refusal' in marks) return { ...before, cutMessage: marks.refusal };
  const { startMs, endMs } = marks;
  if (whatThePauseRunsInto(pause, version.kept, startMs, endMs) === null) {
    const cuts = [...cutsWithin(changes, version, marks), inVersionTime(pause, version.kept)];
    const wrong = whatIsWrongWithTheCuts(startMs, endMs, cuts, version.kept);
    if (wrong !== null) return { ...before, cutMessage: wrong };
  }
  return { ...before, pausesTicked: [...changes.pausesTicked, pause].toSorted(inOrder) };
}

/** Shows what had to be moved to where the picture can be cut. */
export function takeWhatMoved(changes: ChangesMade, { marks, cuts, pauses }: Moved): ChangesMade {
  const ends = new Map(cuts.map(({ cut, to }) => [keyOf(cut), to]));
  return {
    ...changes,
    ...(marks !== null && {
      startsAt: markAt(marks.startMs),
      endsAt: markAt(marks.endMs),
      marksNote: movedNote(marks.startMs),
    }),
    cuts: changes.cuts
      .map((cut) => {
        const to = ends.get(keyOf(cut));
        return to === undefined ? cut : { ...cut, to, movedNote: movedNote(to) };
      })
      // When a pause just before the cut is extended, it can take in the whole cut.
      .filter(({ from, to }) => from < to),
    pauseNotes: new Map([
      ...changes.pauseNotes,
      ...pauses.map(({ pause, to }) => [keyOf(pause), movedNote(to)] as const),
    ]),
  };
}

/**
 * Turns the changes into those still to be made when another version comes into use, with its
 * times. What that version has cut out already, whoever saved it, is no change any more. vorbels
 * may make a version a frame longer or shorter than asked. So what is left of a change counts only
 * if it is long enough to be saved.
 */
export function carriedOver(
  changes: ChangesMade,
  before: ChangedVersion,
  kept: KeptPieces,
): ChangesMade {
  const begins = (time: number) => toVersionTime(toOriginalTime(time, before.kept), kept);
  const ends = (time: number) =>
    toVersionTime(keptPiecesBetween(0, time, before.kept).at(-1)?.to ?? 0, kept);
  const length = kept === null ? Infinity : versionLength(kept);
  const startMs = millisecondsOf(changes.startsAt);
  const isStartLeft =
    startMs === null || (startMs > 0 && canBeCut({ from: leadIn(kept), to: begins(startMs) }));
  const endMs = millisecondsOf(changes.endsAt);
  const isEndLeft =
    endMs === null || (endMs !== before.lengthMs && canBeCut({ from: ends(endMs), to: length }));
  const cuts = changes.cuts
    .flatMap(({ from, to }) => keptPiecesBetween(from, to, before.kept))
    .map((piece) => inVersionTime(piece, kept))
    .filter(canBeCut);
  return {
    ...NO_CHANGES,
    startsAt: isStartLeft ? markMoved(changes.startsAt, begins) : NO_CHANGES.startsAt,
    endsAt: isEndLeft ? markMoved(changes.endsAt, ends) : NO_CHANGES.endsAt,
    cuts: joinTouching(cuts.toSorted(inOrder)).map(withoutANote),
    cutFrom: markMoved(changes.cutFrom, begins),
    cutTo: markMoved(changes.cutTo, ends),
    pausesTicked: pausesInTheVersion(changes.pausesTicked, kept),
  };
}

export function hasUnsavedChanges(changes: ChangesMade, lengthMs: number | null): boolean {
  const { startsAt, endsAt, cuts, pausesTicked } = changes;
  const endMs = millisecondsOf(endsAt);
  const endIsChanged = endMs === null ? endsAt.text.trim() !== '' : endMs !== lengthMs;
  return (
    millisecondsOf(startsAt) !== 0 ||
    endIsChanged ||
    cuts.length > 0 ||
    pausesTicked.length > 0 ||
    isACutTyped(changes)
  );
}

/** True while a piece to cut out stands in From and To, and was not added. */
export function isACutTyped({ cutFrom, cutTo }: ChangesMade): boolean {
  return (cutFrom.text + cutTo.text).trim() !== '';
}

export function inVersionTime({ from, to }: Stretch, kept: KeptPieces): Stretch {
  return { from: toVersionTime(from, kept), to: toVersionTime(to, kept) };
}

function readTheCut(changes: ChangesMade, version: ChangedVersion): Stretch | Refusal {
  const marks = checkTheMarks(changes.startsAt, changes.endsAt, version.lengthMs, version.kept);
  if ('refusal' in marks) return marks;
  const from = millisecondsOf(changes.cutFrom);
  if (from === null)
    return { refusal: 'Give where the cut starts as hours, minutes and seconds, such as 0:12:30.' };
  const to = millisecondsOf(changes.cutTo);
  if (to === null)
    return { refusal: 'Give where the cut ends as hours, minutes and seconds, such as 0:12:45.' };
  if (changes.cuts.length >= CUTS_AT_MOST)
    return { refusal: `A recording can have at most ${CUTS_AT_MOST} cuts.` };
  const cuts = [...cutsWithin(changes, version, marks), { from, to }];
  const wrong = whatIsWrongWithTheCuts(marks.startMs, marks.endMs, cuts, version.kept);
  return wrong === null ? { from, to } : { refusal: wrong };
}

/** All cuts, and the ticked pauses that don't run into the new start or end. */
function cutsWithin(
  { cuts, pausesTicked }: ChangesMade,
  { kept }: ChangedVersion,
  { startMs, endMs }: { startMs: number; endMs: number },
): Stretch[] {
  const pauses = pausesTicked.filter(
    (pause) => whatThePauseRunsInto(pause, kept, startMs, endMs) === null,
  );
  return [...cuts, ...pauses.map((pause) => inVersionTime(pause, kept))];
}

function canBeCut({ from, to }: Stretch): boolean {
  return to - from >= SHORTEST_MILLISECONDS;
}

/** A text that isn't a whole time yet stays as it was typed. */
function markMoved(mark: Mark, move: (time: number) => number): Mark {
  const time = millisecondsOf(mark);
  return time === null ? mark : markAt(move(time));
}

function withoutMovedNotes(changes: ChangesMade): ChangesMade {
  const cuts = changes.cuts.map(withoutANote);
  return { ...changes, cuts, cutMessage: null, pauseNotes: NO_NOTES };
}

function withoutANote({ from, to }: Stretch): CutToMake {
  return { from, to, movedNote: null };
}
