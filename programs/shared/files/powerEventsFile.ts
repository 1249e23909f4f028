/**
 * power-events.jsonl in the capture's run folder: a numbered line for each time that the computer
 * went to sleep, woke or went down. The main process alone writes it. A capture process that ended
 * before it was told of one finds there what it missed.
 */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { codeOf } from '../errors.ts';
import { POWER_EVENTS, type PowerEvent } from '../../../protocol/captureProtocol.ts';
import { isOneOf, recordFromJson } from '../../../tools/records.ts';

export const POWER_EVENTS_FILE_NAME = 'power-events.jsonl';

export type PowerEventLine = {
  /** One more than the highest before it, from 1. */
  readonly number: number;
  readonly what: PowerEvent;
  readonly atClock: number;
};

export type PowerEventsAfter =
  | 'cannotTell'
  | {
      /** The lowest-numbered of the lines asked for. */
      readonly first: PowerEventLine | null;
      /** The highest number in the file; 0 when it has no line. */
      readonly highest: number;
    };

/** The lines numbered above the one given. */
export async function powerEventsAfter(
  runFolder: string,
  takenIn: number,
): Promise<PowerEventsAfter> {
  let text: string;
  try {
    text = await readFile(join(runFolder, POWER_EVENTS_FILE_NAME), 'utf8');
  } catch (error) {
    return codeOf(error) === 'ENOENT' ? { first: null, highest: 0 } : 'cannotTell';
  }
  let first: PowerEventLine | null = null;
  let highest = 0;
  for (const line of linesFrom(text)) {
    // The unreadable line may stand for the very sleep that is asked about.
    if (line === null) return 'cannotTell';
    highest = Math.max(highest, line.number);
    if (line.number > takenIn && line.number < (first?.number ?? Infinity)) first = line;
  }
  return { first, highest };
}

/** Gives null for each line that cannot be read, and leaves out empty ones. */
export function linesFrom(text: string): (PowerEventLine | null)[] {
  return text
    .split('\n')
    .filter((line) => line.trim() !== '')
    .map(lineFrom);
}

function lineFrom(text: string): PowerEventLine | null {
  const { number, what, atClock } = recordFromJson(text) ?? {};
  if (typeof number !== 'number' || !Number.isSafeInteger(number) || number < 1) return null;
  if (typeof atClock !== 'number' || !Number.isFinite(atClock)) return null;
  return isOneOf(POWER_EVENTS, what) ? { number, what, atClock } : null;
}
