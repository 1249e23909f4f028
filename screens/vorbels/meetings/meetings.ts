/** Reads vorbels's lists of a council's meetings, sorts them and searches them. */
import { textIn } from '../../../tools/records.ts';
import { type VorbelsAnswer, callVorbels } from '../client/callVorbels.ts';
import { type LondonMoment, dayInLondon } from '../../words/days.ts';
import { onOffOrNull, recordsIn, textOrNull } from '../client/values.ts';
import type { WindowMeeting } from './windowMeeting.ts';
import type { VorbelsSession } from '../client/vorbelsSession.ts';

type Listed = Omit<WindowMeeting, 'transcribed'>;

export type Meeting = Listed & {
  published: boolean;
  hasRecording: boolean;
  /** vorbels has a recording for the meeting, which may not be ready to play. */
  pointsAtRecording: boolean;
  transcribes: boolean;
  /** The committee system that the meeting came from, or "hand" if a person made it. */
  source: 'moderngov' | 'cmis' | 'hand';
};

export const MEETING_LIST_KINDS = ['upcoming', 'past', 'published', 'unpublished'] as const;
export type MeetingListKind = (typeof MEETING_LIST_KINDS)[number];

/**
 * A meeting may begin late, so one without a recording counts as upcoming for four hours after its
 * time.
 */
const STILL_TO_COME_FOR_MINUTES = 240;
const ONE_MINUTE_MILLISECONDS = 60_000;

export async function readMeetingsWindow(session: VorbelsSession): Promise<WindowMeeting[]> {
  const path = `/info/event/window/${encodeURIComponent(session.council)}`;
  const { event } = await callVorbels({ method: 'GET', path });
  return readList(event, (entry, listed) => ({
    ...listed,
    transcribed: onOffOrNull(entry['transcriptionenabled']),
  })).toSorted(byTime);
}

export async function readTodaysMeetings(session: VorbelsSession): Promise<WindowMeeting[]> {
  const meetings = await readMeetingsWindow(session);
  const today = dayInLondon(Date.now());
  return meetings.filter(({ day }) => day === today);
}

/** The answer as vorbels gives it. */
export async function readEventList(session: VorbelsSession): Promise<VorbelsAnswer> {
  const path = `/info/event/all/${encodeURIComponent(session.council)}`;
  return callVorbels({ method: 'GET', path, session });
}

export async function readAllMeetings(session: VorbelsSession): Promise<Meeting[]> {
  const { event } = await readEventList(session);
  return readList(event, readMeeting);
}

export function isUpcoming({ day, time, hasRecording }: Meeting, now: LondonMoment): boolean {
  if (day !== now.day) return day > now.day;
  const minutesAgo = (clock(now.time) - clock(time)) / ONE_MINUTE_MILLISECONDS;
  return !hasRecording && minutesAgo < STILL_TO_COME_FOR_MINUTES;
}

/** Upcoming meetings begin with the next one; all other lists begin with the latest. */
export function meetingsOfKind(
  kind: MeetingListKind,
  meetings: readonly Meeting[],
  now: LondonMoment,
): Meeting[] {
  const rising = meetings
    .filter((meeting) => isOfKind(kind, meeting, now))
    .toSorted((one, other) => byTime(one, other) || one.id - other.id);
  return kind === 'upcoming' ? rising : rising.toReversed();
}

/**
 * Finds the meetings whose title has every word of the text, whatever kind of apostrophe either
 * uses.
 */
export function searchMeetings(meetings: readonly Meeting[], text: string): Meeting[] {
  const words = asSearched(text).split(/\s+/).filter(Boolean);
  if (words.length === 0) return [...meetings];
  return meetings.filter(({ title }) => {
    const searched = asSearched(title);
    return words.every((word) => searched.includes(word));
  });
}

function asSearched(text: string): string {
  return text.toLowerCase().replaceAll(/[‘’]/g, "'");
}

function readMeeting(entry: Record<string, unknown>, listed: Listed): Meeting {
  const path = textOrNull(entry['path']);
  const isFromCmis = readsAboveZero(entry['cmis_id']);
  return {
    ...listed,
    published: isOne(entry['published']),
    hasRecording: path !== null && path !== 'null',
    pointsAtRecording: readsAboveZero(entry['assetid']),
    transcribes: isOne(entry['transcriptionenabled']),
    source: readsAboveZero(entry['mgov_id']) ? 'moderngov' : isFromCmis ? 'cmis' : 'hand',
  };
}

function readList<Read>(
  event: unknown,
  read: (entry: Record<string, unknown>, listed: Listed) => Read,
): Read[] {
  return recordsIn(event).flatMap((entry) => {
    const { id } = entry;
    const date = textIn(entry, 'date');
    if (typeof id !== 'number' || date === null) return [];
    const title = textOrNull(entry['title']) ?? `Meeting ${id}`;
    const venue = textOrNull(entry['venue']);
    return [read(entry, { id, title, venue, day: date.slice(0, 10), time: date.slice(11, 16) })];
  });
}

function isOfKind(kind: MeetingListKind, meeting: Meeting, now: LondonMoment): boolean {
  switch (kind) {
    case 'upcoming':
      return isUpcoming(meeting, now);
    case 'past':
      return !isUpcoming(meeting, now);
    case 'published':
      return meeting.published;
    default:
      return !meeting.published;
  }
}

function byTime(one: Listed, other: Listed): number {
  const [earlier, later] = [one.day + one.time, other.day + other.time];
  return earlier < later ? -1 : Number(earlier > later);
}

function clock(time: string): number {
  return Date.parse(`1970-01-01T${time}Z`);
}

function isOne(value: unknown): boolean {
  return value === 1 || value === '1';
}

function readsAboveZero(value: unknown): boolean {
  return (typeof value === 'number' || typeof value === 'string') && Number(value) > 0;
}
