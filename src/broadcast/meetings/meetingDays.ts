/** The days of meetings that can be broadcast, in words. */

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
  return `${title} ${was} on ${longDayWords(day)}, not today. Broadcast it anyway?`;
}
