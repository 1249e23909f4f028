/**
 * Reads the arguments of the main process's calls, field by field. Null stands for what can't be
 * read.
 */
import type { MeetingChosen, WhoDecided } from '../../../protocol/finishProtocol.ts';
import { isARecord } from '../../../tools/records.ts';

export function aClockIn(given: unknown): number | null {
  return isAboveZero(given) ? given : null;
}

export function personIn(given: unknown): WhoDecided | null {
  if (!isARecord(given)) return null;
  const { person, name } = given;
  return isAboveZero(person) && typeof name === 'string' && name !== '' ? { person, name } : null;
}

/** A meeting without a title has null for it. If the title is missing, the call is not whole. */
export function meetingIn(given: unknown): MeetingChosen | null {
  if (!isARecord(given)) return null;
  const { meetingId, meetingTitle } = given;
  const isATitle = meetingTitle === null || typeof meetingTitle === 'string';
  return isAboveZero(meetingId) && isATitle ? { meetingId, meetingTitle } : null;
}

function isAboveZero(value: unknown): value is number {
  return Number.isSafeInteger(value) && Number(value) > 0;
}
