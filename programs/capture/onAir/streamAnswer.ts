/**
 * The figures that vorbels last had from Wowza about a council's stream. A number or a true-or-false
 * value may come as text, but the answer is never read by halves: a value that is there and of the
 * wrong kind makes the whole of it unreadable.
 */
import { isARecord, numberWritten } from '../../../tools/records.ts';
import { answerIn, saysSuccess, type RawAnswer } from '../../shared/servers/vorbelsAnswers.ts';

export type VorbelsStreamAnswer = {
  /** STATE_LIVE and STATE_INTERRUPTED are the words that count. */
  state: string;
  /** Names vorbels's check of Wowza; only ever compared for equality. */
  checkedAt: string | null;
  /** What Wowza receives, in bytes a second. */
  bytesInRate: number | null;
  /** Whether Wowza's push to listeners is up. */
  pushConnected: boolean | null;
};

export const STATE_LIVE = 'live';
export const STATE_INTERRUPTED = 'interrupted';

/** Null for any answer that tells nothing of the stream. */
export function parseStreamAnswer(raw: RawAnswer): VorbelsStreamAnswer | null {
  const answer = answerIn(raw);
  if (answer === null || !saysSuccess(answer)) return null;
  const { ingest, push } = answer;
  try {
    const state = ifThere(answer['state'], text);
    if (state === null) return null;
    return {
      state,
      checkedAt: ifThere(answer['checkedAt'], text),
      bytesInRate: isARecord(ingest) ? ifThere(ingest['bytesInRate'], wholeNumber) : null,
      pushConnected: isARecord(push) ? ifThere(push['connected'], trueOrFalse) : null,
    };
  } catch {
    // Besides the readers' own errors, the engine throws one for lists nested by the thousand.
    return null;
  }
}

/** In any other state, the answer's figures do not describe a meeting in progress. */
export function isForARunningMeeting(answer: VorbelsStreamAnswer): boolean {
  return answer.state === STATE_LIVE || answer.state === STATE_INTERRUPTED;
}

function ifThere<Value>(value: unknown, read: (value: unknown) => Value): Value | null {
  return value === undefined || value === null ? null : read(value);
}

function text(value: unknown): string {
  return typeof value === 'string' ? value : JSON.stringify(value);
}

/** The whole part, toward zero. */
function wholeNumber(value: unknown): number {
  const number = numberWritten(value);
  if (number === null) throw new Error('not a number');
  // A fraction below zero leaves -0, and adding 0 makes it 0.
  return Math.trunc(number) + 0;
}

function trueOrFalse(value: unknown): boolean {
  if (typeof value === 'boolean') return value;
  const word = typeof value === 'string' ? value.toLowerCase() : null;
  if (word !== 'true' && word !== 'false') throw new Error('not true or false');
  return word === 'true';
}
