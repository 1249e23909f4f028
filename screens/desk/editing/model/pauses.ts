/**
 * The pauses that were found in a recording, in the original's time. The officer ticks those to cut
 * out.
 */
import { timeShown } from '../../../recording/editingTimes.ts';
import {
  middleOf,
  toVersionTime,
  type KeptPieces,
  type Stretch,
} from '../../../recording/keptPieces.ts';

export type WhatAPauseRunsInto = 'trimmed off' | 'Starts at' | 'Ends at';

/** Leaves out pauses that don't lie wholly in one kept piece, as they can no longer be cut. */
export function pausesInTheVersion(pauses: readonly Stretch[], kept: KeptPieces): Stretch[] {
  return pauses.filter(
    ({ from, to }) => kept?.some((piece) => piece.from <= from && to <= piece.to) ?? true,
  );
}

/**
 * `start` and `end` are where the new version begins and ends, in the time of the version in use.
 */
export function whatThePauseRunsInto(
  pause: Stretch,
  kept: KeptPieces,
  start: number,
  end: number,
): WhatAPauseRunsInto | null {
  const from = toVersionTime(pause.from, kept);
  const to = toVersionTime(pause.to, kept);
  if (to <= start || from >= end) return 'trimmed off';
  if (from <= start) return 'Starts at';
  return to >= end ? 'Ends at' : null;
}

/** The sentence beside the pause. */
export function untickItSentence(word: WhatAPauseRunsInto): string {
  return word === 'trimmed off'
    ? 'This pause is in the part trimmed off. Untick it before saving.'
    : `${word} falls in this pause. Untick it, or move ${word}, before saving.`;
}

/** The sentence when a version is saved or previewed. */
export function pauseRunsIntoSentence(word: WhatAPauseRunsInto, pause: Stretch): string {
  const [from, to] = [timeShown(pause.from), timeShown(pause.to)];
  return word === 'trimmed off'
    ? `The pause from ${from} to ${to} is in the part trimmed off. Untick it before saving.`
    : `${word} falls in the pause from ${from} to ${to}. Untick it, or move ${word}, before saving.`;
}

/** Where the version in use already has a spoken sentence for this pause, in its own time. */
function whereTheSentenceStays(pause: Stretch, kept: KeptPieces): number {
  const middle = middleOf(pause);
  const before = kept?.findLast(({ to }) => to <= middle);
  return toVersionTime(before?.to ?? middle, kept);
}

export function sentenceStaysLine(pause: Stretch, kept: KeptPieces): string {
  return `The sentence stays at ${timeShown(whereTheSentenceStays(pause, kept))}. To lose it, put the original back and cut again.`;
}
