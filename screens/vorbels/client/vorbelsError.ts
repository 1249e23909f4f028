/** The one way in which a request to vorbels fails. Its message is a finished sentence. */

export const NOT_ACCEPTED_MESSAGE = 'Ondraval did not accept that, so it was not done. Try again.';
export const SOMETHING_UNEXPECTED_TEXT = 'Something unexpected happened. Try again.';
export const MEETING_NOT_KNOWN_CHOOSE_AGAIN_TEXT =
  'Ondraval does not know this meeting. Choose it again.';

export class VorbelsError extends Error {
  override readonly name: string = 'VorbelsError';
  /** Null when no answer came. */
  readonly status: number | null;
  /** The answer's JSON, where it had any. */
  readonly answer: Readonly<Record<string, unknown>> | null;
  /** The same, for the one route that answers with a bare number. */
  readonly json: unknown;

  constructor(
    status: number | null,
    message: string,
    answer: Readonly<Record<string, unknown>> | null = null,
    json: unknown = answer,
  ) {
    super(message);
    this.status = status;
    this.answer = answer;
    this.json = json;
  }
}

const SESSION_OVER = 401;
const VERSION_TOO_OLD = 426;

/** The session must be checked: it is over, or this version may no longer be used. */
export function isSessionLost(error: unknown): boolean {
  return (
    error instanceof VorbelsError &&
    (error.status === SESSION_OVER || error.status === VERSION_TOO_OLD)
  );
}

/** The token is not for this council: the person may have signed in to another one meanwhile. */
export function isNotAuthorised(error: unknown): boolean {
  return error instanceof VorbelsError && error.answer?.['message'] === 'Not Authorised';
}

/** The server, or what stands before it, gave up waiting. */
const GIVEN_UP = [408, 499];

/** Nobody said whether it was done: it may have been. */
export function isAnswerLost(error: unknown): boolean {
  if (!(error instanceof VorbelsError)) return false;
  const { status, answer } = error;
  if (status === null || status >= 500 || GIVEN_UP.includes(status)) return true;
  return status >= 200 && status < 300 && answer === null;
}

/** What a screen says of a failure. */
export function messageOf(failure: unknown): string {
  return failure instanceof VorbelsError ? failure.message : SOMETHING_UNEXPECTED_TEXT;
}
