/** Words and names that the transcription is told to expect. */
import { textIn } from '../../../tools/records.ts';
import { isolated } from '../../words/names.ts';
import { callVorbels } from '../../vorbels/client/callVorbels.ts';
import { recordsIn } from '../../vorbels/client/values.ts';
import type { VorbelsSession } from '../../vorbels/client/vorbelsSession.ts';

/** A term that is off stays in the list, but the transcription isn't told of it. */
export type KeyTerm = { term: string; on: boolean };

export const MOST_TERMS = 100;
const LONGEST_TERM = 80;
export const MESSAGE_TOO_MANY_TERMS = 'There can be at most 100 key terms. Remove one first.';

export async function readKeyTerms(session: VorbelsSession): Promise<KeyTerm[]> {
  const path = `/info/keyterms/${encodeURIComponent(session.council)}`;
  const { keyterms } = await callVorbels({ method: 'GET', path });
  return recordsIn(keyterms).flatMap((entry) => {
    const { enabled = true } = entry;
    const term = textIn(entry, 'term');
    return term === null ? [] : { term, on: enabled === 1 || enabled === true };
  });
}

export async function saveKeyTerms(
  session: VorbelsSession,
  terms: readonly KeyTerm[],
): Promise<void> {
  const path = `/account/keyterms/${encodeURIComponent(session.council)}`;
  const keyterms = terms.map(({ term, on }) => ({ term, enabled: on }));
  await callVorbels({ method: 'POST', path, session, body: { keyterms } });
}

/** Says what is wrong with a new term, or null. The term must be trimmed. */
export function whatIsWrongWithAKeyTerm(term: string, listed: readonly KeyTerm[]): string | null {
  if (term === '') return 'Type a word or name first.';
  if (term.length > LONGEST_TERM) return 'A key term can have at most 80 characters.';
  const lower = term.toLowerCase();
  if (listed.some((other) => other.term.toLowerCase() === lower)) {
    return `${isolated(term)} is in the list already.`;
  }
  return listed.length >= MOST_TERMS ? MESSAGE_TOO_MANY_TERMS : null;
}
