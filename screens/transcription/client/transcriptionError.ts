/** How the transcription service fails: as vorbels does, with a finished sentence. */
import {
  messageOf,
  NOT_ACCEPTED_MESSAGE,
  VorbelsError,
} from '../../vorbels/client/vorbelsError.ts';

export class TranscriptionError extends VorbelsError {
  override readonly name = 'TranscriptionError';
}

const SESSION_OVER = 401;
export const RUN_CHANGED = 412;

/** The meeting was broadcast again: what was to be changed is no longer its transcript. */
export function isRunChanged(failure: unknown): boolean {
  return failure instanceof TranscriptionError && failure.status === RUN_CHANGED;
}

/** Either server would not take the session token. */
export function isNotAccepted(failure: unknown): boolean {
  return failure instanceof VorbelsError && failure.status === SESSION_OVER;
}

/** What a screen says of a failure. */
export function failureInWords(failure: unknown): string {
  return isNotAccepted(failure) ? NOT_ACCEPTED_MESSAGE : messageOf(failure);
}
