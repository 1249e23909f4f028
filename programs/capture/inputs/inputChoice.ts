/** The input that the officer chose, kept by its name for the next broadcast. */
import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { codeOf, messageOf } from '../../shared/errors.ts';
import { replaceWhenFree } from '../../shared/files/whenFree.ts';
import { isARecord } from '../../../tools/records.ts';

export const INPUT_CHOICE_FILE_NAME = 'input.json';

/** The environment setting that stands in for the choice kept: an input's name, or the tone. */
export const INPUT_SETTING = 'ONDRAVAL_INPUT';
export const TEST_TONE = 'testTone';

export const MESSAGE_NO_INPUT =
  'No microphone was found on this device. Plug one in, then press Broadcast this meeting again.';
export const MESSAGE_INPUTS_NOT_READ =
  "This device's microphones could not be read, so the broadcast cannot start. Call support.";

/** Gives null, with the reason in the log, if the file cannot be used: no broadcast fails for it. */
export async function readTheChoice(
  runFolder: string,
  log: (line: string) => void,
): Promise<string | null> {
  const none = (why: string) => {
    log(`no input is kept: ${why}`);
    return null;
  };
  let text: string;
  try {
    text = await readFile(join(runFolder, INPUT_CHOICE_FILE_NAME), 'utf8');
  } catch (error) {
    return codeOf(error) === 'ENOENT'
      ? none('there is no input.json')
      : none(`input.json cannot be read (${messageOf(error)})`);
  }
  let kept: unknown;
  try {
    kept = JSON.parse(text);
  } catch (error) {
    return none(`input.json is not JSON (${messageOf(error)})`);
  }
  const name = isARecord(kept) ? kept['name'] : null;
  if (typeof name !== 'string' || name === '') return none('input.json holds no name');
  log(`the input kept in input.json is "${name}"`);
  return name;
}

/** False when it could not be kept. Its callers keep two writes from overlapping. */
export async function keepTheChoice(
  runFolder: string,
  name: string,
  log: (line: string) => void,
): Promise<boolean> {
  const path = join(runFolder, INPUT_CHOICE_FILE_NAME);
  const beingWritten = `${path}.being-written`;
  try {
    await writeFile(beingWritten, JSON.stringify({ name }));
    await replaceWhenFree(beingWritten, path);
  } catch (error) {
    log(`the input "${name}" could not be kept in input.json: ${messageOf(error)}`);
    return false;
  }
  log(`the input "${name}" is kept in input.json`);
  return true;
}
