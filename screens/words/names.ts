/** Names and titles within the screens' own sentences. */

/** What can turn the words after it round: letters written from right to left, and direction marks. */
const TURNS_THE_DIRECTION =
  /[\u0590-\u08ff\u200e\u200f\u202a-\u202e\u2066-\u2069\ufb1d-\ufdff\ufe70-\ufeff\u{10800}-\u{10fff}\u{1e800}-\u{1efff}]/u;
/** One of its own would end or outlast the isolation. */
const ISOLATING_MARKS = /[\u2066-\u2069]/gu;

/**
 * What a person typed, a name or a title, for a sentence or a line of the screens' own: whatever is in it,
 * the words around it stay where they are. Any other name stays letter for letter the same.
 */
export function isolated(name: string): string {
  if (!TURNS_THE_DIRECTION.test(name)) return name;
  return `\u2068${name.replaceAll(ISOLATING_MARKS, '')}\u2069`;
}

/** Ends a sentence with what somebody wrote, which may end with a stop of its own. */
export function quotedLast(text: string): string {
  const stop = /[.!?…]$/.test(text) ? '' : '.';
  return `“${isolated(text)}”${stop}`;
}

export function meetingName(title: string | null, meetingId: number): string {
  return isolated(title ?? '') || `Meeting ${meetingId}`;
}
