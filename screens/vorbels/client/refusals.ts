/** What vorbels's own words for a no mean to the screens. */
import { VorbelsError } from './vorbelsError.ts';

export const NOT_UNDERSTOOD_TEXT =
  'Ondraval gave an answer the app does not understand. Try again.';

type Answer = Readonly<Record<string, unknown>> | null;

/** The word that vorbels refused with, where it did so with a yes's status. */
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
 * Gives what the request gives. Where vorbels refused it with one of the words, its failure is the
 * word's sentence; for "Account Not Found", a lost session.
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
