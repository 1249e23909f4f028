/** The session that a page's components use for vorbels, set once above all of them. */
import { createContext, useContext } from 'react';
import type { VorbelsSession } from './client/vorbelsSession.ts';

export const VorbelsSessionContext = createContext<VorbelsSession | null>(null);

export function useVorbelsSession(): VorbelsSession {
  const session = useContext(VorbelsSessionContext);
  if (session === null) throw new Error('Nobody is signed in above this component.');
  return session;
}
