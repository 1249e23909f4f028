/** What the transcript screens tell of a session that is over. */
import { isSessionLost } from '../../vorbels/client/vorbelsError.ts';
import { isNotAccepted, TranscriptionError } from './transcriptionError.ts';

/** To be told of every failure. */
export type SessionProblem = (failure: unknown) => void;

/** For the sign-in screen: nobody can tell whether the last change still went through. */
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
