/**
 * How the finishing reads the fields of an answer from vorbels, and of its own notes. The readers
 * of what is needed (`needed...`) fail with NotAnAnswer; the others give a fallback for what they
 * cannot read.
 */
import { isARecord } from '../../../tools/records.ts';

type JsonObject = Readonly<Record<string, unknown>>;

/** The answer has not the shape that its reader needs. */
export class NotAnAnswer extends Error {}

/**
 * A number as JSON writes it. Number() alone would take blanks, hexadecimal and the empty text too.
 */
const NUMBER_TEXT = /^-?(?:0|[1-9]\d*)(?:\.\d+)?(?:e[+-]?\d+)?$/i;
const WHOLE_NUMBER_TEXT = /^[+-]?\d+$/;

export function objectIn(object: JsonObject, name: string): Record<string, unknown> | null {
  const value = memberOf(object, name);
  return isARecord(value) ? value : null;
}

/** True for a missing member too. */
export function isNull(object: JsonObject, name: string): boolean {
  return memberOf(object, name) === null;
}

/** The whole part's low 32 bits, with their sign; 0 for what is no number. */
export function smallNumberIn(object: JsonObject, name: string): number {
  return numberIn(object, name, 0) | 0;
}

/** The number without its fraction. */
export function numberIn(object: JsonObject, name: string, fallback: number): number {
  return wholePartOf(memberOf(object, name), NUMBER_TEXT) ?? fallback;
}

/** A text counts only when it writes a whole number. */
export function neededNumberIn(object: JsonObject, name: string): number {
  const whole = wholePartOf(memberOf(object, name), WHOLE_NUMBER_TEXT);
  if (whole === null) throw new NotAnAnswer(`${name} is not a whole number`);
  return whole;
}

export function neededTextIn(object: JsonObject, name: string): string {
  const value = memberOf(object, name);
  if (typeof value !== 'string') throw new NotAnAnswer(`${name} is not a string`);
  return value;
}

/** A value that is not text is given as its JSON, which equals none of vorbels's own words. */
export function anyTextIn(object: JsonObject, name: string): string {
  const value = memberOf(object, name);
  if (value === null) return '';
  return typeof value === 'string' ? value : JSON.stringify(value);
}

/**
 * Looks only at what the body itself says: every object inherits members that no answer has sent.
 */
function memberOf(object: JsonObject, name: string): unknown {
  return Object.hasOwn(object, name) ? (object[name] ?? null) : null;
}

function wholePartOf(value: unknown, numberText: RegExp): number | null {
  const isANumber =
    typeof value === 'number' || (typeof value === 'string' && numberText.test(value));
  // Adding 0 makes a 0 of the -0 that a fraction below zero leaves.
  const whole = isANumber ? Math.trunc(Number(value)) + 0 : NaN;
  return Number.isFinite(whole) ? whole : null;
}
