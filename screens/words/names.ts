/** Names and titles within the screens' own sentences. */

/**
 * Characters that can turn the words after them round: letters written from right to left, and
 * direction marks.
 */
const TURNS_THE_DIRECTION =
  /[\u0590-\u08ff\u200e\u200f\u202a-\u202e\u2066-\u2069\ufb1d-\ufdff\ufe70-\ufeff\u{10800}-\u{10fff}\u{1e800}-\u{1efff}]/u;
/**
 * A name's own isolating marks are removed, as they would end the isolation too early or too late.
 */
const ISOLATING_MARKS = /[\u2066-\u2069]/gu;

/**
 * Puts marks around a name or title that has such characters, so that the words around it stay in
 * their order. Every other name stays exactly the same.
 */
export function isolated(name: string): string {
  if (!TURNS_THE_DIRECTION.test(name)) return name;
  return `\u2068${name.replaceAll(ISOLATING_MARKS, '')}\u2069`;
}

/** Quotes what somebody wrote, at the end of a sentence. It may end with a full stop already. */
export function quotedLast(text: string): string {
  const stop = /[.!?…]$/.test(text) ? '' : '.';
  return `“${isolated(text)}”${stop}`;
}

export function meetingName(title: string | null, meetingId: number): string {
  return isolated(title ?? '') || `Meeting ${meetingId}`;
}
