/** What comes back from a question to vorbels, and the answer that two programs read in it. */
import { controlRowIn, type ControlRow } from '../../../protocol/controlRow.ts';
import { numberWritten, recordFromJson } from '../../../tools/records.ts';

/** An answer as it came, not yet read. */
export type RawAnswer = { status: number; body: string };

/** Stands for the answer whenever a request failed, for whatever reason. */
export const NO_ANSWER: RawAnswer = { status: 0, body: '' };

const HTTP_OK = 200;

/** Null for an answer of another status, or one that is not a JSON object. */
export function answerIn({ status, body }: RawAnswer): Record<string, unknown> | null {
  return status === HTTP_OK ? recordFromJson(body) : null;
}

/** vorbels answers 200 also for what it refuses, and says so in the body. */
export function saysSuccess(answer: Readonly<Record<string, unknown>>): boolean {
  return Math.trunc(numberWritten(answer['success']) ?? 0) === 1;
}

/** Null for any answer that is not a control row. */
export function parseControlRow(raw: RawAnswer): ControlRow | null {
  const answer = answerIn(raw);
  return answer !== null && saysSuccess(answer) ? controlRowIn(answer) : null;
}
