/**
 * Makes a meeting once. If vorbels's answer is lost, the meeting may exist all the same. It is then
 * looked for, and never made a second time.
 */
import {
  CreateUncertain,
  createMeeting,
  type MeetingDetails,
  type NewAgendaItem,
} from '../../vorbels/meetings/meetingChanges.ts';
import { type Meeting, readAllMeetings } from '../../vorbels/meetings/meetings.ts';
import { VorbelsError } from '../../vorbels/client/vorbelsError.ts';
import type { VorbelsSession } from '../../vorbels/client/vorbelsSession.ts';

export const MESSAGE_MAY_HAVE_BEEN_MADE =
  'Ondraval did not say whether the meeting was made. Go back to the list of meetings and look for it before making it again, so that it is not made twice.';

export type MadeMeeting = { id: number; wasFound: boolean };

/** `knownIds` are the meetings that were listed before. */
export async function makeMeeting(
  session: VorbelsSession,
  meeting: { details: MeetingDetails; agenda: readonly NewAgendaItem[] },
  knownIds: readonly number[],
): Promise<MadeMeeting> {
  const { details, agenda } = meeting;
  try {
    return { id: await createMeeting(session, details, agenda), wasFound: false };
  } catch (failure) {
    if (!(failure instanceof CreateUncertain)) throw failure;
    const id = await findTheMadeMeeting(session, details, knownIds);
    if (id === null) throw new VorbelsError(200, MESSAGE_MAY_HAVE_BEEN_MADE);
    return { id, wasFound: true };
  }
}

async function findTheMadeMeeting(
  session: VorbelsSession,
  details: MeetingDetails,
  knownIds: readonly number[],
): Promise<number | null> {
  if (knownIds.length === 0) return null;
  const meetings = await readAllMeetings(session).catch((): Meeting[] => []);
  const [found, another] = meetings.filter(
    (meeting) =>
      meeting.source === 'hand' && !knownIds.includes(meeting.id) && isOf(meeting, details),
  );
  return found !== undefined && another === undefined ? found.id : null;
}

function isOf(meeting: Meeting, details: MeetingDetails): boolean {
  return Object.entries(details).every(
    ([name, detail]) => meeting[name as keyof MeetingDetails] === detail,
  );
}
