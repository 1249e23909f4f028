/**
 * The token that requests are sent with, read from the store at the moment of sending. A page stops
 * sending as soon as somebody else signs in on another tab.
 */
import { readStoredSessionToken } from '../../device/storage/sessionTokenStore.ts';
import type { VorbelsSession } from './vorbelsSession.ts';
import { NOT_ACCEPTED_MESSAGE, VorbelsError } from './vorbelsError.ts';

/** The token with which this page signed in. */
let pinned: string | null = null;

export function pinSessionToken(token: string | null): void {
  pinned = token;
}

/** Null when nobody is signed in, or somebody else is. */
export async function currentSessionToken(): Promise<string | null> {
  const stored = await readStoredSessionToken();
  return pinned === null || stored === pinned ? stored : null;
}

/** The session of the person signed in on this page. */
export function signedInAt(council: string): VorbelsSession {
  return {
    council,
    async token() {
      const token = await currentSessionToken();
      if (token === null) throw new VorbelsError(401, NOT_ACCEPTED_MESSAGE);
      return token;
    },
  };
}
