/** How the transcription service fails. The message is a finished sentence. */
import {
  messageOf,
  NOT_ACCEPTED_MESSAGE,
  VorbelsError,
} from '../../vorbels/client/vorbelsError.ts';

export class TranscriptionError extends Error {
  override readonly name: string = 'TranscriptionError';
  /** Null when no answer came. */
  readonly status: number | null;

  constructor(status: number | null, message: string) {
    super(message);
    this.status = status;
  }
}

const SESSION_OVER = 401;
export const RUN_CHANGED = 412;

/** The meeting was broadcast again: what was to be changed is no longer its transcript. */
export function isRunChanged(failure: unknown): boolean {
  return failure instanceof TranscriptionError && failure.status === RUN_CHANGED;
}

/** Either server would not take the session token. */
export function isNotAccepted(failure: unknown): boolean {
  const isOfAServer = failure instanceof TranscriptionError || failure instanceof VorbelsError;
  return isOfAServer && failure.status === SESSION_OVER;
}

/** What a screen says of a failure. */
export function failureInWords(failure: unknown): string {
  if (isNotAccepted(failure)) return NOT_ACCEPTED_MESSAGE;
  return failure instanceof TranscriptionError ? failure.message : messageOf(failure);
}
