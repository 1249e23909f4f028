/**
 * A failed request to the transcription service. Like a VorbelsError, it has a finished sentence.
 */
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

/** True when the meeting was broadcast again, so that the change was to an earlier transcript. */
export function isRunChanged(failure: unknown): boolean {
  return failure instanceof TranscriptionError && failure.status === RUN_CHANGED;
}

/** True when either server refused the session token. */
export function isNotAccepted(failure: unknown): boolean {
  return failure instanceof VorbelsError && failure.status === SESSION_OVER;
}

/** The sentence that a screen shows for a failure. */
export function failureInWords(failure: unknown): string {
  return isNotAccepted(failure) ? NOT_ACCEPTED_MESSAGE : messageOf(failure);
}
