/** How much of each meeting was transcribed. */
import type { TranscriptMeeting } from '../../transcription/client/records.ts';
import { startOf, titleInWords } from '../../transcription/list/transcriptMeetings.ts';
import { durationInWords, londonDayInWords } from './statisticsWords.ts';
import type { TranscriptionUsage } from '../../vorbels/figures/usage.ts';

export type UsageRow = { title: string; start: number | null; date: string; length: string };

const NO_DATE = '—';

/** The latest meeting comes first, and meetings without a start come last. */
export function usageRows(
  { rows }: TranscriptionUsage,
  meetings: readonly TranscriptMeeting[],
): UsageRow[] {
  // When an event has several rows, the last one wins: 60 and then 3600 seconds for the same event
  // give "1 h".
  const secondsOf = new Map(rows.map(({ event, seconds }) => [event, seconds]));
  const listed = new Set(meetings.map(({ meetingId }) => meetingId));
  const lengthOf = ({ live, meetingId }: TranscriptMeeting): string => {
    // Comes before the lookup, so a live meeting shows this even when seconds are already recorded
    // for it.
    if (live) return 'Being transcribed';
    const seconds = secondsOf.get(meetingId);
    return seconds === undefined ? 'Not recorded' : durationInWords(seconds);
  };
  const ofMeetings = meetings.map((meeting): UsageRow => {
    const start = startOf(meeting);
    // A start that cannot be read is shown as the text it came with, and as a dash when that text
    // is empty.
    const date =
      start === null
        ? meeting.startedAt || NO_DATE
        : londonDayInWords(new Date(start).toISOString());
    return { title: titleInWords(meeting), start, date, length: lengthOf(meeting) };
  });
  // Usage of meetings that are not in the list, so that it does not vanish from the table. Rows
  // with an empty event cannot be named and are skipped.
  const ofOthers = rows
    .filter(({ event }) => event !== '' && !listed.has(event))
    .map(({ event, seconds }) => ({
      title: `Meeting ${event}`,
      start: null,
      date: NO_DATE,
      length: durationInWords(seconds),
    }));
  const all = [...ofMeetings, ...ofOthers];
  return all.sort((one, other) => newness(other) - newness(one));
}

function newness({ start }: UsageRow): number {
  // A finite number is needed: with -Infinity, two rows without a start would subtract to NaN.
  // Here they give 0 and keep their order.
  return start ?? -Number.MAX_VALUE;
}
