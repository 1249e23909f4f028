import { VorbelsError } from '../../vorbels/client/vorbelsError.ts';
import { failureText } from './failureText.ts';

/**
 * Turns a failed read into one whose message the screen can show, and has a lost session checked.
 */
export async function readInWords<Value>(
  read: () => Promise<Value>,
  onCheckSession: (note: string | null) => void,
): Promise<Value> {
  try {
    return await read();
  } catch (failure) {
    const text = failureText(failure, () => onCheckSession(null));
    throw new VorbelsError(failure instanceof VorbelsError ? failure.status : null, text);
  }
}
