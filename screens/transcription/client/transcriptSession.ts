/** What the transcript screens do when the session is over. */
import { isSessionLost } from '../../vorbels/client/vorbelsError.ts';
import { isNotAccepted, TranscriptionError } from './transcriptionError.ts';

/** Called with every failure, and acts on those that mean that the session is over. */
export type SessionProblem = (failure: unknown) => void;

/** Shown on the sign-in screen, as nobody can tell whether the last change was saved. */
export const MESSAGE_OPEN_THE_TRANSCRIPT_AGAIN =
  'If you had just saved corrections to a transcript, open it again to see whether they were saved.';

export function tellingOfTheSession(onCheckSession: (note: string | null) => void): SessionProblem {
  return (failure) => {
    if (failure instanceof TranscriptionError) {
      if (isNotAccepted(failure)) onCheckSession(MESSAGE_OPEN_THE_TRANSCRIPT_AGAIN);
    } else if (isSessionLost(failure)) {
      onCheckSession(null);
    }
  };
}
