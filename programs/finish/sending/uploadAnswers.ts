/** What the sender of an upload is to do about each answer of ve-zevoda. */

/** Begins an upload, asks how much of it has arrived, or sends more of its bytes. */
export type UploadRequest = 'create' | 'ask' | 'send';

export type UploadAnswerWord =
  | 'carryOn'
  | 'tryLater'
  /** ve-zevoda has every byte and is passing it on. */
  | 'askAgainLater'
  | 'waitForASignIn'
  | 'notThisCouncil'
  | 'noSuchMeeting'
  /** ve-zevoda no longer has the upload, or it is another person's. */
  | 'gone'
  | 'meetingIsLive'
  /** The bytes sent do not begin where ve-zevoda's end. */
  | 'askHowMuchArrived'
  | 'neverSendAgain'
  | 'startAgainAfterAWrongSha256';

export const TOO_BIG = 413;
export const NOT_OF_ITS_KIND = 415;

/**
 * After the third wrong SHA-256 the recording is not sent again: its bytes are as they were noted,
 * so another try is of no use.
 */
const WRONG_SHA256_AT_MOST = 3;

const WORDS: Record<UploadRequest, Readonly<Record<number, UploadAnswerWord>>> = {
  create: { 201: 'carryOn', 404: 'noSuchMeeting', 409: 'meetingIsLive' },
  ask: { 200: 'carryOn', 404: 'gone', 423: 'askAgainLater' },
  send: {
    204: 'carryOn',
    404: 'gone',
    409: 'askHowMuchArrived',
    423: 'askAgainLater',
    460: 'startAgainAfterAWrongSha256',
  },
};

const WORDS_FOR_EVERY_REQUEST: Readonly<Record<number, UploadAnswerWord>> = {
  401: 'waitForASignIn',
  403: 'notThisCouncil',
  [TOO_BIG]: 'neverSendAgain',
  [NOT_OF_ITS_KIND]: 'neverSendAgain',
};

export function about(request: UploadRequest, status: number): UploadAnswerWord {
  return WORDS[request][status] ?? WORDS_FOR_EVERY_REQUEST[status] ?? 'tryLater';
}

/** Only the person who began an upload can ask about it, so it may have gone for others alone. */
export function aboutOneThatHasGone(
  startedByThePersonSignedIn: boolean,
): 'startAgainFromTheFirstByte' | 'keepItForItsPerson' {
  return startedByThePersonSignedIn ? 'startAgainFromTheFirstByte' : 'keepItForItsPerson';
}

export function hasAllOfIt(offset: number, length: number): boolean {
  return length > 0 && offset === length;
}

export function mayStartAgainAfter(wrongSha256Answers: number): boolean {
  return wrongSha256Answers < WRONG_SHA256_AT_MOST;
}
