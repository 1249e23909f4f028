/** A meeting's agenda items, which vorbels calls chapters, and the committee system they come from. */
import { textIn } from '../../../tools/records.ts';
import { callVorbels } from '../client/callVorbels.ts';
import { refusalWord, withRefusalsInWords } from '../client/refusals.ts';
import { numberOrNull, recordsIn } from '../client/values.ts';
import { VorbelsError } from '../client/vorbelsError.ts';
import type { VorbelsSession } from '../client/vorbelsSession.ts';

export type AgendaItem = {
  id: number;
  /**
   * The same for as long as the item has its title. The id isn't: when somebody saves a changed
   * agenda, vorbels makes all its items again.
   */
  key: string;
  /** The number that the committee system gives the item, such as "3a". */
  number: string | null;
  title: string;
  /** The title exactly as vorbels has it, for the form that changes it. */
  storedTitle: string;
  /**
   * Where the item starts in the recording. Null if it has no start, or starts with the recording.
   */
  startedAtSeconds: number | null;
  /** The start as vorbels has it, which can be 0. */
  storedStartSeconds: number | null;
  writtenAtMs: number | null;
};

export async function readAgendaItems(
  session: VorbelsSession,
  meetingId: number,
): Promise<AgendaItem[]> {
  const path = `/info/chapters/${encodeURIComponent(session.council)}/${meetingId}`;
  const { chapters } = await callVorbels({ method: 'GET', path });
  return recordsIn(chapters)
    .flatMap((chapter) => {
      const { id, chapindex } = chapter;
      const place = typeof chapindex === 'number' ? chapindex : Number.MAX_SAFE_INTEGER;
      return typeof id === 'number' ? [{ place, item: readAgendaItem(id, chapter) }] : [];
    })
    .toSorted((one, other) => one.place - other.place || one.item.id - other.item.id)
    .map(({ item }, at, all) => {
      const sameTitle = all.slice(0, at).filter((one) => one.item.storedTitle === item.storedTitle);
      return { ...item, key: `${item.storedTitle} ${sameTitle.length}` };
    });
}

/** Asks vorbels to read the council's committee system again at once. */
export async function askCommitteeSystemRefresh(
  session: VorbelsSession,
): Promise<'asked' | 'noCommitteeSystem'> {
  const path = '/data/updateexternaldata';
  try {
    const request = callVorbels({ method: 'POST', path, session, body: { uid: session.council } });
    await withRefusalsInWords(request);
    return 'asked';
  } catch (error) {
    if (refusalWord(error) === 'No external data provider configured for this account') {
      return 'noCommitteeSystem';
    }
    // The number 0 is all that vorbels answers once it has begun.
    if (error instanceof VorbelsError && error.status === 200 && error.json === 0) return 'asked';
    throw error;
  }
}

function readAgendaItem(id: number, chapter: Record<string, unknown>): Omit<AgendaItem, 'key'> {
  const storedTitle = textIn(chapter, 'chapter') ?? '';
  const offset = numberOrNull(chapter['offset']);
  const writtenAt = Date.parse(textIn(chapter, 'updatedAt') ?? '');
  return {
    id,
    number: readTheNumber(chapter['number']),
    title: storedTitle.trim() || 'Agenda item',
    storedTitle,
    startedAtSeconds: offset !== null && offset > 0 ? offset : null,
    storedStartSeconds: offset !== null && offset >= 0 ? offset : null,
    writtenAtMs: Number.isNaN(writtenAt) ? null : writtenAt,
  };
}

function readTheNumber(value: unknown): string | null {
  const text = typeof value === 'string' ? value.trim() : (numberOrNull(value)?.toString() ?? '');
  return text || null;
}
