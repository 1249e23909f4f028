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

/** What a failure tells of the request; null for a fault of the screens' own. */
export type FailureKind =
  | 'noAnswer'
  /** Something that stands before vorbels answered in its place. */
  | 'notReached'
  | 'serverFailed'
  /** The server, or what stands before it, gave up waiting. */
  | 'gaveUp'
  /** A yes that does not say what was done. */
  | 'emptyAnswer'
  | 'tooManyRequests'
  /** Or this version may no longer be used. */
  | 'sessionOver'
  | 'refused';

const KINDS_BY_STATUS: Readonly<Record<number, FailureKind>> = {
  401: 'sessionOver',
  408: 'gaveUp',
  426: 'sessionOver',
  429: 'tooManyRequests',
  499: 'gaveUp',
  502: 'notReached',
  503: 'notReached',
  504: 'notReached',
};

export function failureKind(failure: unknown): FailureKind | null {
  if (!(failure instanceof VorbelsError)) return null;
  const { status, answer } = failure;
  if (status === null) return 'noAnswer';
  const known = KINDS_BY_STATUS[status];
  if (known !== undefined) return known;
  if (status >= 500) return 'serverFailed';
  return status >= 200 && status < 300 && answer === null ? 'emptyAnswer' : 'refused';
}

/** The session must be checked. */
export function isSessionLost(failure: unknown): boolean {
  return failureKind(failure) === 'sessionOver';
}

/** The token is not for this council: the person may have signed in to another one meanwhile. */
export function isNotAuthorised(error: unknown): boolean {
  return error instanceof VorbelsError && error.answer?.['message'] === 'Not Authorised';
}

/** vorbels itself was not heard. */
export function isNotAnswering(failure: unknown): boolean {
  const kind = failureKind(failure);
  return kind === 'noAnswer' || kind === 'notReached';
}

/** It may go well when it is asked again later. */
export function isInTrouble(failure: unknown): boolean {
  return isNotAnswering(failure) || failureKind(failure) === 'serverFailed';
}

/** Nobody said whether it was done: it may have been. */
export function isAnswerLost(failure: unknown): boolean {
  const kind = failureKind(failure);
  return isInTrouble(failure) || kind === 'gaveUp' || kind === 'emptyAnswer';
}

/** What a screen says of a failure. */
export function messageOf(failure: unknown): string {
  return failure instanceof VorbelsError ? failure.message : SOMETHING_UNEXPECTED_TEXT;
}
