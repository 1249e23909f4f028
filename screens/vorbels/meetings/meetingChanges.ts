/** Making, changing, deleting and publishing a council's meetings, and starting their agenda items. */
import { type VorbelsAnswer, callVorbels } from '../client/callVorbels.ts';
import {
  NOT_UNDERSTOOD_TEXT,
  notUnderstood,
  refusalWord,
  withRefusalsInWords,
} from '../client/refusals.ts';
import { isAnswerLost, VorbelsError } from '../client/vorbelsError.ts';
import type { VorbelsSession } from '../client/vorbelsSession.ts';

/**
 * What people can change of a meeting, besides its agenda. Each of its fields is compared and saved
 * wherever the details are.
 */
export type MeetingDetails = { title: string; day: string; time: string; venue: string | null };
/** Where an item starts in the recording, in seconds. */
export type NewAgendaItem = { title: string; startSeconds: number | null };

export const MEETING_GONE_TEXT =
  'Ondraval no longer has this meeting. Go back to the list of meetings.';
export const AGENDA_ITEM_GONE_TEXT =
  'Ondraval no longer has this agenda item. The agenda is being read again.';

const REFUSALS_IN_WORDS = {
  'Event not found': MEETING_GONE_TEXT,
  'Event Not Found': MEETING_GONE_TEXT,
  'Chapter Not Found': AGENDA_ITEM_GONE_TEXT,
  'Event Not Deleted': 'Ondraval could not delete the meeting. Try again.',
};
/** The start that vorbels takes to mean that there is none. */
const NO_START = -1;

/** vorbels may or may not have made the meeting. Look for it before making it again. */
export class CreateUncertain extends VorbelsError {
  override readonly name = 'CreateUncertain';
}

export async function createMeeting(
  session: VorbelsSession,
  meeting: MeetingDetails,
  agenda: readonly NewAgendaItem[],
): Promise<number> {
  const event = { ...asAnEvent(meeting), agenda: asSent(agenda) };
  let answer: VorbelsAnswer;
  try {
    answer = await postMeetingChange(session, '/event/create', { event });
  } catch (error) {
    if (!(error instanceof VorbelsError) || !isAnswerLost(error)) throw error;
    throw new CreateUncertain(200, NOT_UNDERSTOOD_TEXT, error.answer);
  }
  const { id } = answer;
  if (typeof id === 'number' && Number.isSafeInteger(id) && id > 0) return id;
  throw new CreateUncertain(200, NOT_UNDERSTOOD_TEXT, answer);
}

/**
 * Changes a meeting. If an agenda is given, it replaces the old one, and all its items are made
 * anew.
 */
export async function updateMeeting(
  session: VorbelsSession,
  meetingId: number,
  meeting: MeetingDetails,
  agenda: readonly NewAgendaItem[] | null,
): Promise<void> {
  const event = { ...asAnEvent(meeting), ...(agenda && { agenda: asSent(agenda) }) };
  const change = { eventid: meetingId, event };
  await postMeetingChange(session, '/event/update', change);
}

export async function deleteMeeting(session: VorbelsSession, meetingId: number): Promise<void> {
  await postMeetingChange(session, '/event/delete', { eventid: meetingId });
}

export async function publishMeeting(
  session: VorbelsSession,
  meetingId: number,
  publish: boolean,
): Promise<void> {
  const path = publish ? '/event/publish' : '/event/unpublish';
  await postMeetingChange(session, path, { eventid: meetingId });
}

/** Sets where an agenda item starts in the recording, or clears it. */
export async function tagChapter(
  session: VorbelsSession,
  meetingId: number,
  itemId: number,
  startSeconds: number | null,
): Promise<void> {
  const item = { eventid: meetingId, chapterid: itemId };
  await postMeetingChange(session, '/chapter/tag', { ...item, offset: startSeconds ?? NO_START });
}

/** Starts an agenda item at the broadcast's present moment. */
export async function tagAgendaItemNow(
  session: VorbelsSession,
  meetingId: number,
  itemId: number,
): Promise<'tagged' | 'itemUnknown'> {
  // Without a start in the request, vorbels takes the present moment.
  const body = { account: session.council, eventid: meetingId, chapterid: itemId };
  try {
    const request = callVorbels({ method: 'POST', path: '/chapter/tag', session, body });
    const answer = await withRefusalsInWords(request);
    if (answer['message'] !== 'Chapter Tagged') throw notUnderstood(answer);
    return 'tagged';
  } catch (error) {
    if (refusalWord(error) === 'Chapter Not Found') return 'itemUnknown';
    throw error;
  }
}

async function postMeetingChange(
  session: VorbelsSession,
  path: string,
  change: Record<string, unknown>,
): Promise<VorbelsAnswer> {
  const body = { account: session.council, ...change };
  const request = callVorbels({ method: 'POST', path, session, body });
  return withRefusalsInWords(request, REFUSALS_IN_WORDS);
}

/** vorbels keeps the officer's local day and time, but writes them as if they were UTC. */
function asAnEvent({ day, time, ...details }: MeetingDetails): Record<string, unknown> {
  return { ...details, date: `${day}T${time}:00.000Z` };
}

function asSent(agenda: readonly NewAgendaItem[]): Record<string, unknown>[] {
  return agenda.map(({ title, startSeconds }, at) => ({
    title,
    offset: startSeconds,
    sequence: at + 1,
  }));
}
