/** Which changes a meeting allows here, and what is asked again before one is made. */
import { readControlRow } from '../../vorbels/broadcasts/broadcastReads.ts';
import { isLiveFor } from '../../../protocol/controlRow.ts';
import { type Meeting, readAllMeetings } from '../../vorbels/meetings/meetings.ts';
import { VorbelsError } from '../../vorbels/client/vorbelsError.ts';
import type { VorbelsSession } from '../../vorbels/client/vorbelsSession.ts';

export type MeetingPermissions = {
  /** The committee system that the meeting's details and agenda come from. */
  lockedBy: 'ModernGov' | 'CMIS' | null;
  details: boolean;
  delete: boolean;
};

export const MESSAGE_ON_AIR =
  'This meeting is on air. Its details, agenda and start times can be changed once it has stopped.';
export const MESSAGE_ASKED_TO_BE_TRANSCRIBED =
  'This meeting is asked to be transcribed, so it is not deleted: any transcript it has would go with it, and the app cannot see whether it has one.';

const COMMITTEE_SYSTEMS = { moderngov: 'ModernGov', cmis: 'CMIS', hand: null } as const;

export function meetingPermissions(meeting: Meeting): MeetingPermissions {
  const lockedBy = COMMITTEE_SYSTEMS[meeting.source];
  const holdsMore = hasARecording(meeting) || meeting.transcribes;
  return { lockedBy, details: lockedBy === null, delete: lockedBy === null && !holdsMore };
}

/** A recording that can't be played yet counts too. */
export function hasARecording({ hasRecording, pointsAtRecording }: Meeting): boolean {
  return hasRecording || pointsAtRecording;
}

export async function refuseChangesWhileOnAir(
  session: VorbelsSession,
  meetingId: number,
): Promise<void> {
  if (isLiveFor(await readControlRow(session), meetingId)) refuse(MESSAGE_ON_AIR);
}

/** vorbels is asked again, as the page may have been open for long. */
export async function checkTheMeetingMayBeDeleted(
  session: VorbelsSession,
  meetingId: number,
): Promise<void> {
  const control = await readControlRow(session);
  if ([control.meetingId, control.lastMeetingId].includes(meetingId)) {
    refuse('This meeting is the one prepared, on air or broadcast last, so it is not deleted.');
  }
  const meeting = (await readAllMeetings(session)).find(({ id }) => id === meetingId);
  if (meeting === undefined) {
    throw new ListIsBehind(
      'Ondraval no longer lists this meeting, so nothing was deleted. Go back to the list of meetings.',
    );
  }
  if (hasARecording(meeting)) {
    throw new ListIsBehind(
      "This meeting now has a recording, so it is not deleted. To take it off the council's player, unpublish it.",
    );
  }
  if (meeting.transcribes) refuse(MESSAGE_ASKED_TO_BE_TRANSCRIBED);
}

/** Fails a change because the desk's list is out of date. */
export class ListIsBehind extends VorbelsError {
  constructor(message: string) {
    super(200, message);
  }
}

function refuse(message: string): never {
  throw new VorbelsError(200, message);
}
