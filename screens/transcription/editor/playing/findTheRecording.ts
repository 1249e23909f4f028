/** Finds a meeting's recording for a transcript that is shown outside the meeting's page. */
import { createEditingService } from '../../../recording/service/editingService.ts';
import type { KeptPieces } from '../../../recording/keptPieces.ts';
import { archivedFileAddress } from '../../../vorbels/addresses.ts';
import { callVorbels } from '../../../vorbels/client/callVorbels.ts';
import { readEventList } from '../../../vorbels/meetings/meetings.ts';
import { recordsIn, textOrNull } from '../../../vorbels/client/values.ts';
import type { VorbelsSession } from '../../../vorbels/client/vorbelsSession.ts';

export type RecordingFound = {
  address: string;
  /** The pieces of the original that the meeting's version keeps. */
  kept: KeptPieces;
};

/** Null when the meeting has no recording. */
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

/** A path that is a whole address is no file in the council's archive. */
function isAnArchivedFile(path: string): boolean {
  return path !== 'null' && !path.startsWith('/') && !path.includes('://');
}

/** If the pieces can't be read, the recording still plays, as if nothing had been cut. */
async function keptPieces(session: VorbelsSession, meetingId: number): Promise<KeptPieces> {
  try {
    const service = createEditingService(callVorbels, session, meetingId);
    const versions = await service.readTheVersions();
    return versions.available ? versions.current.kept : null;
  } catch {
    return null;
  }
}
