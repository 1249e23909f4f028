/** Where a line is in the recording that is played now, from which pieces may have been cut. */
import { timeShown } from '../../../recording/editingTimes.ts';
import {
  isCutOutOfTheVersion,
  type KeptPieces,
  toVersionTime,
} from '../../../recording/keptPieces.ts';
import type { TranscriptLine } from '../../client/records.ts';

export function isCutOut(line: TranscriptLine, kept: KeptPieces): boolean {
  return isCutOutOfTheVersion(startOf(line), kept);
}

/** Such as "1:02:05". A line that was cut out has its time in the original. */
export function lineTime(line: TranscriptLine, kept: KeptPieces): string {
  const start = startOf(line);
  const isCut = isCutOutOfTheVersion(start, kept);
  return timeShown(Math.max(0, isCut ? start : toVersionTime(start, kept)));
}

/** In seconds, as the player counts. */
export function lineStartInTheVersion(line: TranscriptLine, kept: KeptPieces): number {
  return toVersionTime(startOf(line), kept) / 1000;
}

function startOf({ start }: TranscriptLine): number {
  return Math.round(start * 1000);
}
