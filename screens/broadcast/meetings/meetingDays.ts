/** Words for the days of meetings, and their order. */
import { isolated } from '../../words/names.ts';

// The day is the meeting's own, so the device's time zone must not change it.
const LONG_DAY = new Intl.DateTimeFormat('en-GB', {
  timeZone: 'UTC',
  weekday: 'long',
  day: 'numeric',
  month: 'long',
});

/** Turns "2026-03-05" into "Thursday 5 March". */
export function longDayWords(day: string): string {
  // Some systems put a comma after the weekday.
  return LONG_DAY.format(new Date(`${day}T00:00:00Z`)).replace(',', '');
}

export function notTodayQuestion(
  { title, day }: { title: string; day: string },
  today: string,
): string {
  const was = day < today ? 'was' : 'is';
  return `${isolated(title)} ${was} on ${longDayWords(day)}, not today. Broadcast it anyway?`;
}

/** Gives "18:30 · Town Hall", or only the time. */
export function meetingWhen({ time, venue }: { time: string; venue: string | null }): string {
  return venue ? `${time} · ${isolated(venue)}` : time;
}

/** Sorts the coming days first, and then back from yesterday. Today's meetings are left out. */
export function otherDays<Of extends { day: string }>(
  meetings: readonly Of[],
  today: string,
): { comingUp: Of[]; earlier: Of[] } {
  return {
    comingUp: meetings.filter(({ day }) => day > today),
    earlier: meetings.filter(({ day }) => day < today).toReversed(),
  };
}
