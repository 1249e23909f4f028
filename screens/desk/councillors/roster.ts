/**
 * The names that a transcript offers for its speakers: those from the committee system, and those
 * that the council added.
 */
import { textIn } from '../../../tools/records.ts';
import { addressInTheArchive } from '../../vorbels/addresses.ts';
import { callVorbels, type VorbelsAnswer } from '../../vorbels/client/callVorbels.ts';
import { numberOrNull, recordsIn } from '../../vorbels/client/values.ts';
import { isInTrouble, VorbelsError } from '../../vorbels/client/vorbelsError.ts';
import type { VorbelsSession } from '../../vorbels/client/vorbelsSession.ts';

export type Councillor = {
  id: string;
  name: string;
  role: string | null;
  party: string | null;
  ward: string | null;
  /** The photo's address in the archive. */
  photo: string | null;
  fromModernGov: boolean;
};

/** A councillor whom the council added, while being edited. */
export type OwnCouncillorRow = {
  key: string;
  /** Null until the councillor is saved. */
  id: string | null;
  name: string;
  role: string;
};

export type RefreshOutcome = Record<
  'councillors' | 'added' | 'changed' | 'unlisted' | 'relisted' | 'photosCopied' | 'photosFailed',
  number
>;

/** The refresh takes long, as vorbels asks the committee system and copies photos. */
const ROSTER_REFRESH_TIMEOUT_MILLISECONDS = 90_000;

const ADDED_PHOTO =
  /\/static-assets\/roster\/[^/]+\/added-[0-9]+-[0-9a-f]{16}\.(jpg|png|gif|webp)$/;

export async function readTheRoster(session: VorbelsSession): Promise<Councillor[]> {
  const path = `/info/roster/${encodeURIComponent(session.council)}`;
  const { members } = await callVorbels({ method: 'GET', path });
  return recordsIn(members).flatMap((member) => {
    const [id, name] = [textIn(member, 'id'), textIn(member, 'name')];
    if (id === null || name === null) return [];
    return {
      id,
      name,
      role: notBlank(textIn(member, 'role')),
      party: notBlank(textIn(member, 'party')),
      ward: notBlank(textIn(member, 'ward')),
      photo: addressInTheArchive(member['photo']),
      fromModernGov: member['source'] === 'moderngov',
    };
  });
}

export async function saveOwnCouncillors(
  session: VorbelsSession,
  rows: readonly OwnCouncillorRow[],
): Promise<void> {
  const members = rows.map(({ id, name, role }) => ({
    id: id ?? '',
    name: name.trim(),
    role: role.trim() || null,
  }));
  await callVorbels({ method: 'PUT', path: pathOf(session.council), session, body: { members } });
}

export async function refreshFromModernGov(session: VorbelsSession): Promise<RefreshOutcome> {
  const answer = await inTheServersOwnWords(
    callVorbels({
      method: 'POST',
      path: `${pathOf(session.council)}/refresh`,
      session,
      timeoutMilliseconds: ROSTER_REFRESH_TIMEOUT_MILLISECONDS,
    }),
  );
  const count = (name: keyof RefreshOutcome) => numberOrNull(answer[name]) ?? 0;
  return {
    councillors: count('councillors'),
    added: count('added'),
    changed: count('changed'),
    unlisted: count('unlisted'),
    relisted: count('relisted'),
    photosCopied: count('photosCopied'),
    photosFailed: count('photosFailed'),
  };
}

/** `photo` is a JPEG in base64. */
export async function savePhoto(
  session: VorbelsSession,
  councillor: string,
  photo: string,
): Promise<void> {
  const path = `${pathOf(session.council)}/${encodeURIComponent(councillor)}/photo`;
  await inTheServersOwnWords(callVorbels({ method: 'POST', path, session, body: { photo } }));
}

/** A photo that came from ModernGov can only be changed there. */
export function photoMayBeChanged({ fromModernGov, photo }: Councillor): boolean {
  return !fromModernGov || photo === null || ADDED_PHOTO.test(photo);
}

/** Shows vorbels's own words for these failures, as they say which other system failed. */
async function inTheServersOwnWords(request: Promise<VorbelsAnswer>): Promise<VorbelsAnswer> {
  try {
    return await request;
  } catch (failure) {
    if (!(failure instanceof VorbelsError) || !isInTrouble(failure)) throw failure;
    const message = notBlank(textIn(failure.answer ?? {}, 'message'));
    if (message === null) throw failure;
    throw new VorbelsError(failure.status, message, failure.answer);
  }
}

function pathOf(council: string): string {
  return `/account/roster/${encodeURIComponent(council)}`;
}

function notBlank(text: string | null): string | null {
  return text?.trim() ? text : null;
}
