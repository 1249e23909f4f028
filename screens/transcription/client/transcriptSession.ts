/** How the transcript screens get the session token, and what they tell of a session that is over. */
import { currentSessionToken } from '../../vorbels/client/currentSessionToken.ts';
import { isSessionLost, NOT_ACCEPTED_MESSAGE } from '../../vorbels/client/vorbelsError.ts';
import { isNotAccepted, TranscriptionError } from './transcriptionError.ts';

export type TranscriptSession = {
  withToken<Result>(ask: (token: string) => Promise<Result>): Promise<Result>;
  /** To be told of every failure. */
  sessionProblem(failure: unknown): void;
};

/** For the sign-in screen: nobody can tell whether the last change still went through. */
export const MESSAGE_OPEN_THE_TRANSCRIPT_AGAIN =
  'If you had just saved corrections to a transcript, open it again to see whether they were saved.';

export function createTranscriptSession(
  onCheckSession: (note: string | null) => void,
): TranscriptSession {
  return {
    async withToken(ask) {
      const token = await currentSessionToken();
      if (token === null) throw new TranscriptionError(401, NOT_ACCEPTED_MESSAGE);
      return ask(token);
    },
    sessionProblem(failure) {
      if (failure instanceof TranscriptionError) {
        if (isNotAccepted(failure)) onCheckSession(MESSAGE_OPEN_THE_TRANSCRIPT_AGAIN);
      } else if (isSessionLost(failure)) {
        onCheckSession(null);
      }
    },
  };
}
