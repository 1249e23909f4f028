/** A line's time as the recording is played now, which may lack pieces of the original. */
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

/** Such as "1:02:05"; the original's time for a line that was cut out. */
export function lineTime(line: TranscriptLine, kept: KeptPieces): string {
  const start = startOf(line);
  const isCut = isCutOutOfTheVersion(start, kept);
  return timeShown(Math.max(0, isCut ? start : toVersionTime(start, kept)));
}

/** In seconds, for the player. */
export function lineStartInTheVersion(line: TranscriptLine, kept: KeptPieces): number {
  return toVersionTime(startOf(line), kept) / 1000;
}

function startOf({ start }: TranscriptLine): number {
  return Math.round(start * 1000);
}
