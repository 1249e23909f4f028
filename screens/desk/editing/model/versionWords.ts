/** Describes versions of a recording for their list. */
import { countWord } from '../../../words/times.ts';
import { isolated } from '../../../words/names.ts';
import { timeShown } from '../../../recording/editingTimes.ts';
import type { KeptPieces, Stretch } from '../../../recording/keptPieces.ts';

export type VersionToDescribe = {
  kept: KeptPieces;
  /** The number of pauses that were cut. */
  pauses: number;
  /**
   * These are set against the gaps between kept pieces, so they have to be in the original's time,
   * as the pieces are.
   */
  sentencePauses: readonly Stretch[];
  joined: boolean;
  split: boolean;
  secondMeeting: { title: string } | null;
};

export function versionName(place: number): string {
  return place === 0 ? 'Original' : `Version ${place}`;
}

/** Comes after "Made 3 March at 14:05 by Ann". */
export function versionMadeInWords(version: VersionToDescribe): string {
  // Three kept pieces have two gaps between them. What was trimmed off the start or end is no gap
  // and is not counted, and a null list gives 0, not -1.
  const gaps = Math.max(0, (version.kept?.length ?? 0) - 1);
  // Each pause that was cut left a gap too, so it is taken off to avoid saying it twice: four
  // pieces and one pause give 3 - 1 = 2 pieces cut out. It stops at 0 if there are more pauses
  // than gaps.
  const cut = Math.max(0, gaps - version.pauses);
  const counts = [
    cut > 0 ? `${countWord(cut, 'piece')} cut out.` : '',
    version.pauses > 0 ? `${countWord(version.pauses, 'pause')} cut.` : '',
  ];
  const title = version.secondMeeting?.title;
  const flags = [
    version.joined ? 'The whole broadcast, joined from the pieces a restart left.' : '',
    version.split ? 'The first part of a split.' : '',
    title === undefined ? '' : `The second part is in ${isolated(title)}.`,
  ];
  const said = [...counts, ...flags].filter((sentence) => sentence !== '').join(' ');
  // The full stop and space close the sentence this is added to, so a version with nothing to say
  // must give an empty text, not a stray stop.
  return said === '' ? '' : `. ${said}`;
}

/** What was cut out, in the original's time. Empty for the whole original. */
export function versionCutOutInWords({
  kept,
  sentencePauses,
}: Pick<VersionToDescribe, 'kept' | 'sentencePauses'>): string {
  const [first] = kept ?? [];
  const last = kept?.at(-1);
  if (!kept || first === undefined || last === undefined) return '';
  const cutOut = first.from > 0 ? [`${timeShown(0)} to ${timeShown(first.from)}`] : [];
  for (const [index, { from }] of kept.slice(1).entries()) {
    // The index counts from the second piece, so in the whole list it points at the piece before.
    // With pieces 0 to 60000 and 90000 to 200000, index 0 has from 90000 and finds to 60000, which
    // makes the gap.
    const to = kept[index]?.to ?? from;
    // Both ends must match exactly. A gap that is wider than the pause, because a cut beside it
    // was joined on, is listed as a plain cut.
    const isAPause = sentencePauses.some((pause) => pause.from === to && pause.to === from);
    cutOut.push(`${timeShown(to)} to ${timeShown(from)}${isAPause ? ', a pause' : ''}`);
  }
  // The original's length is not known here, so this is said even when the last piece runs to the
  // very end.
  cutOut.push(`anything after ${timeShown(last.to)}`);
  return `Cut out: ${cutOut.join('; ')}.`;
}
