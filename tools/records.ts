/** The first steps of reading what came from outside: a file, a message, an answer. */

export function isARecord(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}

export function textIn(record: Record<string, unknown>, name: string): string | null {
  const value = record[name];
  return typeof value === 'string' ? value : null;
}

/**
 * A pattern of our own, because Number() would take hexadecimal, "Infinity" and the empty text too.
 */
const NUMBER_AS_TEXT = /^\s*[+-]?(?:\d+(?:\.\d*)?|\.\d+)(?:e[+-]?\d+)?\s*$/i;

/** A number, or what a text writes as one. */
export function numberWritten(value: unknown): number | null {
  const isANumber =
    typeof value === 'number' || (typeof value === 'string' && NUMBER_AS_TEXT.test(value));
  const number = isANumber ? Number(value) : NaN;
  return Number.isFinite(number) ? number : null;
}

/** A text's JSON as a record, or null when it is not JSON or not an object. */
export function recordFromJson(text: string): Record<string, unknown> | null {
  try {
    const value: unknown = JSON.parse(text);
    return isARecord(value) ? value : null;
  } catch {
    return null;
  }
}

export function isOneOf<Word extends string>(
  words: readonly Word[],
  value: unknown,
): value is Word {
  return words.some((word) => word === value);
}
