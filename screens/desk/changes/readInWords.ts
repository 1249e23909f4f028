import { tokenOrNotAccepted } from '../../vorbels/client/currentSessionToken.ts';
import { VorbelsError } from '../../vorbels/client/vorbelsError.ts';
import { failureText } from './failureText.ts';

/** Reads with the session's token. A failure says what the screen says; a lost session is reported. */
export async function readInWords<Value>(
  read: (token: string) => Promise<Value>,
  onCheckSession: (note: string | null) => void,
): Promise<Value> {
  try {
    return await read(await tokenOrNotAccepted());
  } catch (failure) {
    const text = failureText(failure, () => onCheckSession(null));
    throw new VorbelsError(failure instanceof VorbelsError ? failure.status : null, text);
  }
}
