/**
 * finishing.json, beside a recording's journal: what the finishing process has decided and done
 * about the recording since its broadcast. No other process writes it, and within this one a change
 * reads, alters and writes the file in a turn of its own, so that none loses what another wrote.
 */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { FINISHING_FILE_NAME } from '../../recordings/recordingIsOver.ts';
import { codeOf } from '../../shared/errors.ts';
import { writeWhole } from '../../shared/files/writeWhole.ts';
import { recordFromJson } from '../../../tools/records.ts';
import { createTurns } from '../../shared/turns.ts';

/** Every key may be missing, and each reader looks at the value it wants: any may be odd. */
export type FinishingRecord = Record<string, unknown>;

/** Still 1: a reader may find any key missing that was added since. */
const VERSION = 1;

const inTurn = createTurns();

/** Null for a file that is missing, cannot be read or holds no JSON object. */
export async function readFinishingFile(folder: string): Promise<FinishingRecord | null> {
  try {
    return await fileAsItStands(folder);
  } catch {
    return null;
  }
}

/**
 * Alters the record in place; a change that answers false has nothing written. What it decides by
 * the record it decides within the change: a record read before could be out of date by then.
 */
export function changeTheFinishingFile(
  folder: string,
  change: (record: FinishingRecord) => void | boolean,
): Promise<void> {
  return inTurn(async () => {
    const record = (await fileAsItStands(folder)) ?? { version: VERSION };
    if (change(record) === false) return;
    await writeWhole(join(folder, FINISHING_FILE_NAME), JSON.stringify(record));
  });
}

/**
 * It fails for a file that is there and cannot be read just now, as while a virus scanner holds it:
 * begun anew, it would forget that the recording was sent.
 */
async function fileAsItStands(folder: string): Promise<FinishingRecord | null> {
  try {
    return recordFromJson(await readFile(join(folder, FINISHING_FILE_NAME), 'utf8'));
  } catch (error) {
    if (codeOf(error) === 'ENOENT') return null;
    throw error;
  }
}
