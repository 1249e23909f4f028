/**
 * How the capture reads the values of vorbels's answers: leniently, as a number or a true-or-false
 * value may come as text, but never by halves. A value that is there and of the wrong kind makes
 * the whole answer unreadable.
 */
import { isARecord } from '../../../protocol/records.ts';

class NotReadable extends Error {}

/** Written out because Number() would take hexadecimal, "Infinity" and the empty text too. */
const NUMBER_AS_TEXT = /^\s*[+-]?(?:\d+(?:\.\d*)?|\.\d+)(?:e[+-]?\d+)?\s*$/i;

export function isMissingOrNull(record: Record<string, unknown>, name: string): boolean {
  return record[name] === undefined || record[name] === null;
}

export function objectOrNull(
  record: Record<string, unknown>,
  name: string,
): Record<string, unknown> | null {
  const value = record[name];
  return isARecord(value) ? value : null;
}

/** The whole part, toward zero. */
export function wholeNumberOrNull(value: unknown): number | null {
  const isANumber =
    typeof value === 'number' || (typeof value === 'string' && NUMBER_AS_TEXT.test(value));
  // Adding 0 makes a 0 of the -0 that a fraction below zero leaves.
  const whole = isANumber ? Math.trunc(Number(value)) + 0 : NaN;
  return Number.isFinite(whole) ? whole : null;
}

export function wholeNumber(value: unknown): number {
  const whole = wholeNumberOrNull(value);
  if (whole === null) throw new NotReadable('not a number');
  return whole;
}

export function trueOrFalse(value: unknown): boolean {
  if (typeof value === 'boolean') return value;
  const word = typeof value === 'string' ? value.toLowerCase() : null;
  if (word !== 'true' && word !== 'false') throw new NotReadable('not true or false');
  return word === 'true';
}

/** Asked only of a value that is there. */
export function text(value: unknown): string {
  return typeof value === 'string' ? value : JSON.stringify(value);
}

export function saysSuccess(answer: Record<string, unknown>): boolean {
  return wholeNumberOrNull(answer['success']) === 1;
}
