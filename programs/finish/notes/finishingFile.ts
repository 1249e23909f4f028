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

/** Every key may be missing and every value odd, so each reader checks the value that it wants. */
export type FinishingRecord = Record<string, unknown>;

/** The version has stayed 1 while keys were added, as a reader may find any key missing. */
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
 * Changes the record. `change` alters it in place, or answers false to have nothing written. It has
 * to decide by the record that it is given: one read before could be out of date.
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
 * Fails for a file that is there but can't be read just now, for example while a virus scanner
 * holds it. If the file were begun anew, it would forget that the recording was sent.
 */
async function fileAsItStands(folder: string): Promise<FinishingRecord | null> {
  try {
    return recordFromJson(await readFile(join(folder, FINISHING_FILE_NAME), 'utf8'));
  } catch (error) {
    if (codeOf(error) === 'ENOENT') return null;
    throw error;
  }
}
