import {
  isSessionLost,
  messageOf,
  NOT_ACCEPTED_MESSAGE,
} from '../../vorbels/client/vorbelsError.ts';

/** A lost session is reported too: the check leads to signing in again, and keeps the page. */
export function failureText(failure: unknown, checkSession: () => void): string {
  if (!isSessionLost(failure)) return messageOf(failure);
  checkSession();
  return NOT_ACCEPTED_MESSAGE;
}
