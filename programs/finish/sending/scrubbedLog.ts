/**
 * The log as it may leave the computer. The processes strike out the secrets that they know as each
 * line is written. This is the last guard: it knows no secrets, only what they look like.
 */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { LOG_FILE_NAME, PREVIOUS_LOG_FILE_NAME } from '../../shared/files/captureLog.ts';
import {
  formsOfASecret,
  IN_PLACE_OF_THE_TOKEN,
  strikeOutSecrets,
  STRUCK_OUT,
} from '../../shared/secrets.ts';

/** ve-zevoda's own limit for a log. */
const LOG_SENT_AT_MOST_BYTES = 20 * 1024 * 1024;

const LINE_END = 0x0a;

/**
 * The password ends at a slash, unlike in the rule for the capture's own lines, which can hold
 * publish passwords. So a port stays here, and an "@" further on in the path.
 */
const PASSWORD_IN_AN_ADDRESS = /(\/\/[^/:@\s]+:)[^/@\s]+@/g;
/**
 * "Bearer" as the value is left to the next rule, which keeps the word and strikes out what
 * follows.
 */
const NAMED_SECRET =
  /\b((?:password|passwd|pwd|secret|token|credential|authorization)\s*[=:]\s*)(?!bearer(?!\S))(?:"[^"]*"|\S+)/gi;
const BEARER_TOKEN = /\b(bearer)\s+\S+/gi;

export function scrubbed(text: string, sessionToken: string | null): string {
  // ve-zevoda takes only plain text for a log.
  const plain = text.replaceAll('\0', ' ');
  // The words that already stand for a token become one word here, as the rules below would strike
  // out only the first of them.
  return strikeOutSecrets(plain, [...formsOfASecret(sessionToken ?? ''), IN_PLACE_OF_THE_TOKEN])
    .replace(PASSWORD_IN_AN_ADDRESS, `$1${STRUCK_OUT}@`)
    .replace(NAMED_SECRET, `$1${STRUCK_OUT}`)
    .replace(BEARER_TOKEN, `$1 ${STRUCK_OUT}`);
}

/** The end of the log, where what went wrong is. */
export function lastWholeLines(text: string, most: number): Buffer {
  const bytes = Buffer.from(text);
  if (bytes.length <= most) return bytes;
  const end = bytes.subarray(bytes.length - most);
  return end.subarray(end.indexOf(LINE_END) + 1);
}

export async function theLogToSend(
  runFolder: string,
  sessionToken: string | null,
): Promise<Buffer> {
  const files = [PREVIOUS_LOG_FILE_NAME, LOG_FILE_NAME].map((name) =>
    readFile(join(runFolder, name)).catch(() => Buffer.alloc(0)),
  );
  const text = Buffer.concat(await Promise.all(files)).toString();
  return lastWholeLines(scrubbed(text, sessionToken), LOG_SENT_AT_MOST_BYTES);
}
