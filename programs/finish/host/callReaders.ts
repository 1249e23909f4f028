/** Reads what the main process's calls name, field by field. Null stands for what is not one. */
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

/** A title that is missing, where null would say that there is none, is a meeting half told. */
export function meetingIn(given: unknown): MeetingChosen | null {
  if (!isARecord(given)) return null;
  const { meetingId, meetingTitle } = given;
  const isATitle = meetingTitle === null || typeof meetingTitle === 'string';
  return isAboveZero(meetingId) && isATitle ? { meetingId, meetingTitle } : null;
}

function isAboveZero(value: unknown): value is number {
  return Number.isSafeInteger(value) && Number(value) > 0;
}
