/** The order and the words of the list of meetings with a transcript. */
import { countWord } from '../../words/times.ts';
import { longDateInWords } from '../../words/days.ts';
import { isolated } from '../../words/names.ts';
import type { TranscriptMeeting } from '../client/records.ts';

/** The latest meeting comes first, and meetings whose time can't be read come last. */
export function latestFirst(meetings: readonly TranscriptMeeting[]): TranscriptMeeting[] {
  return meetings.toSorted(
    (one, other) =>
      (startOf(other) ?? -Infinity) - (startOf(one) ?? -Infinity) ||
      Number(other.meetingId) - Number(one.meetingId),
  );
}

export function titleInWords({ title, meetingId }: TranscriptMeeting): string {
  return title === null ? `Meeting ${meetingId}` : isolated(title);
}

/** The meeting's day, such as "2 November 2026", or an empty text when it can't be read. */
export function whenInWords(meeting: TranscriptMeeting): string {
  const start = startOf(meeting);
  return start === null ? '' : longDateInWords(start);
}

/** `recorded` holds the ids of the council's meetings that have a recording. */
export function factsInWords(meeting: TranscriptMeeting, recorded: ReadonlySet<string>): string {
  if (meeting.live) return 'On air now';
  const recording = recorded.has(meeting.meetingId) ? 'with a recording' : 'no recording yet';
  return `${countWord(meeting.lineCount, 'line')}, ${recording}`;
}

/** Null when the time can't be read. */
export function startOf({ startedAt }: TranscriptMeeting): number | null {
  const start = /^\d+$/.test(startedAt) ? Number(startedAt) : Date.parse(startedAt);
  return Number.isNaN(new Date(start).getTime()) ? null : start;
}
