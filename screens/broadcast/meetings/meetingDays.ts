/** The days of meetings that can be broadcast, in words. */
import { isolated } from '../../words/names.ts';

// The day is the meeting's own, wherever the device is.
const LONG_DAY = new Intl.DateTimeFormat('en-GB', {
  timeZone: 'UTC',
  weekday: 'long',
  day: 'numeric',
  month: 'long',
});

/** "Thursday 5 March", of "2026-03-05". */
export function longDayWords(day: string): string {
  // Some versions of the language's data put a comma after the weekday.
  return LONG_DAY.format(new Date(`${day}T00:00:00Z`)).replace(',', '');
}

export function notTodayQuestion(
  { title, day }: { title: string; day: string },
  today: string,
): string {
  const was = day < today ? 'was' : 'is';
  return `${isolated(title)} ${was} on ${longDayWords(day)}, not today. Broadcast it anyway?`;
}

/** "18:30 · Town Hall", or the time alone. */
export function meetingWhen({ time, venue }: { time: string; venue: string | null }): string {
  return venue ? `${time} · ${isolated(venue)}` : time;
}

/** The next ones first, and then back from yesterday. Those of today are left out. */
export function otherDays<Of extends { day: string }>(
  meetings: readonly Of[],
  today: string,
): { comingUp: Of[]; earlier: Of[] } {
  return {
    comingUp: meetings.filter(({ day }) => day > today),
    earlier: meetings.filter(({ day }) => day < today).toReversed(),
  };
}
