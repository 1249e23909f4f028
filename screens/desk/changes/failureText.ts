import {
  isSessionLost,
  messageOf,
  NOT_ACCEPTED_MESSAGE,
} from '../../vorbels/client/vorbelsError.ts';

/**
 * Gives the sentence for a failure. If the session may be over, it is checked too: people can then
 * sign in again, and keep the page.
 */
export function failureText(failure: unknown, checkSession: () => void): string {
  if (!isSessionLost(failure)) return messageOf(failure);
  checkSession();
  return NOT_ACCEPTED_MESSAGE;
}
