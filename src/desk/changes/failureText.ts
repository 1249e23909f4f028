/** What a screen of the desk says of a failure. */
import {
  isSessionLost,
  NOT_ACCEPTED_MESSAGE,
  SOMETHING_UNEXPECTED_TEXT,
  VorbelsError,
} from '../../vorbels/vorbelsError.ts';

/** A lost session is reported too: the check leads to signing in again, and keeps the page. */
export function failureText(failure: unknown, checkSession: () => void): string {
  if (isSessionLost(failure)) {
    checkSession();
    return NOT_ACCEPTED_MESSAGE;
  }
  return failure instanceof VorbelsError ? failure.message : SOMETHING_UNEXPECTED_TEXT;
}
