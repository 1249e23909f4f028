/** Every failed request to vorbels fails with this error. Its message is a finished sentence. */

export const NOT_ACCEPTED_MESSAGE = 'Ondraval did not accept that, so it was not done. Try again.';
export const SOMETHING_UNEXPECTED_TEXT = 'Something unexpected happened. Try again.';
export const MEETING_NOT_KNOWN_CHOOSE_AGAIN_TEXT =
  'Ondraval does not know this meeting. Choose it again.';

export class VorbelsError extends Error {
  override readonly name: string = 'VorbelsError';
  /** Null when no answer came. */
  readonly status: number | null;
  /** The answer's JSON, if it was an object. */
  readonly answer: Readonly<Record<string, unknown>> | null;
  /** The answer's JSON of any kind, as one route answers with only a number. */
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

/**
 * Why a request failed. A failure that is no VorbelsError has no kind, as it is a fault in the
 * screens.
 */
export type FailureKind =
  | 'noAnswer'
  /** Something in front of vorbels, such as a proxy, answered in its place. */
  | 'notReached'
  | 'serverFailed'
  /** vorbels, or something in front of it, gave up waiting. */
  | 'gaveUp'
  /** The status says yes, but the answer doesn't say what was done. */
  | 'emptyAnswer'
  | 'tooManyRequests'
  /** The person is signed out, or this version may no longer be used. */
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

/** True when the session must be checked. */
export function isSessionLost(failure: unknown): boolean {
  return failureKind(failure) === 'sessionOver';
}

/** True when the token is for another council: the person may have signed in there meanwhile. */
export function isNotAuthorised(error: unknown): boolean {
  return error instanceof VorbelsError && error.answer?.['message'] === 'Not Authorised';
}

/** True when vorbels itself did not answer. */
export function isNotAnswering(failure: unknown): boolean {
  const kind = failureKind(failure);
  return kind === 'noAnswer' || kind === 'notReached';
}

/** True when the same request may succeed later. */
export function isInTrouble(failure: unknown): boolean {
  return isNotAnswering(failure) || failureKind(failure) === 'serverFailed';
}

/** True when nobody knows whether the request was carried out. */
export function isAnswerLost(failure: unknown): boolean {
  const kind = failureKind(failure);
  return isInTrouble(failure) || kind === 'gaveUp' || kind === 'emptyAnswer';
}

/** The sentence that a screen shows for a failure. */
export function messageOf(failure: unknown): string {
  return failure instanceof VorbelsError ? failure.message : SOMETHING_UNEXPECTED_TEXT;
}
