/** Turns the words with which vorbels refuses a request into what the screens do or say. */
import { VorbelsError } from './vorbelsError.ts';

export const NOT_UNDERSTOOD_TEXT =
  'Ondraval gave an answer the app does not understand. Try again.';

type Answer = Readonly<Record<string, unknown>> | null;

/** The word with which vorbels refused, when it sent status 200 with it all the same. */
export function refusalWord(error: unknown): unknown {
  return error instanceof VorbelsError && error.status === 200 ? error.answer?.['message'] : null;
}

export function notUnderstood(answer: Answer): VorbelsError {
  return new VorbelsError(200, NOT_UNDERSTOOD_TEXT, answer);
}

export function signedOut(answer: Answer): VorbelsError {
  return new VorbelsError(401, 'Signed out', answer);
}

/**
 * Gives the request's answer. If vorbels refused with one of the given words, this fails with that
 * word's sentence. "Account Not Found" means that the session is over.
 */
export async function withRefusalsInWords<Result>(
  request: Promise<Result>,
  sentences: Readonly<Record<string, string>> = {},
): Promise<Result> {
  try {
    return await request;
  } catch (error) {
    const word = refusalWord(error);
    if (!(error instanceof VorbelsError) || typeof word !== 'string') throw error;
    if (word === 'Account Not Found') throw signedOut(error.answer);
    const sentence = Object.hasOwn(sentences, word) ? sentences[word] : undefined;
    throw sentence === undefined ? error : new VorbelsError(200, sentence, error.answer);
  }
}
