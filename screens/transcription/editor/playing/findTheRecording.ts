/** Where the recording of a meeting is, for a transcript that stands without its meeting's page. */
import { createEditingService } from '../../../recording/service/editingService.ts';
import type { KeptPieces } from '../../../recording/keptPieces.ts';
import { archivedFileAddress } from '../../../vorbels/addresses.ts';
import { callVorbels } from '../../../vorbels/client/callVorbels.ts';
import { readEventList } from '../../../vorbels/meetings/meetings.ts';
import { recordsIn, textOrNull } from '../../../vorbels/client/values.ts';
import type { VorbelsSession } from '../../../vorbels/client/vorbelsSession.ts';

export type RecordingFound = {
  address: string;
  /** Of the version that the meeting plays. */
  kept: KeptPieces;
};

/** Null when there is none. */
export async function findTheRecording(
  session: VorbelsSession,
  meetingId: number,
): Promise<RecordingFound | null> {
  const { event } = await readEventList(session);
  const meeting = recordsIn(event).find(({ id }) => String(id) === String(meetingId));
  const path = textOrNull(meeting?.['path']);
  if (path === null || !isAnArchivedFile(path)) return null;
  const kept = await keptPieces(session, meetingId);
  return { address: archivedFileAddress(session.council, path), kept };
}

/** An address of its own is none of the council's archive. */
function isAnArchivedFile(path: string): boolean {
  return path !== 'null' && !path.startsWith('/') && !path.includes('://');
}

/** Without them the recording still plays, as though nothing had been cut. */
async function keptPieces(session: VorbelsSession, meetingId: number): Promise<KeptPieces> {
  try {
    const service = createEditingService(callVorbels, session, meetingId);
    const versions = await service.readTheVersions();
    return versions.available ? versions.current.kept : null;
  } catch {
    return null;
  }
}
