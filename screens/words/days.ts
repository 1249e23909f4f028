/** Days as the screens say them, and as vorbels writes those of its meetings: by London's time. */

export type LondonMoment = {
  /** Such as "2026-03-05". */
  day: string;
  /** Such as "18:30". */
  time: string;
};

// Swedish dates have the form yyyy-mm-dd.
const IN_LONDON = new Intl.DateTimeFormat('sv-SE', {
  timeZone: 'Europe/London',
  dateStyle: 'short',
  timeStyle: 'short',
});

export function londonNow(moment: number): LondonMoment {
  const [day = '', time = ''] = IN_LONDON.format(moment).split(' ');
  return { day, time };
}

export function dayInLondon(moment: number): string {
  return londonNow(moment).day;
}

const LONG_DATE = new Intl.DateTimeFormat('en-GB', {
  timeZone: 'Europe/London',
  day: 'numeric',
  month: 'long',
  year: 'numeric',
});

/** Such as "2 November 2026". A text that is no date is shown as it is. */
export function longDateInWords(time: string | number): string {
  const date = new Date(time);
  return Number.isNaN(date.getTime()) ? String(time) : LONG_DATE.format(date);
}

const WEEKDAYS = ['Sun', 'Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat'];
const MONTHS = 'Jan Feb Mar Apr May Jun Jul Aug Sep Oct Nov Dec'.split(' ');

/** Such as "2 Nov 2026", by UTC. A text that is no date is shown as it is. */
export function shortDateInWords(text: string): string {
  const date = new Date(text);
  if (Number.isNaN(date.getTime())) return text;
  return `${date.getUTCDate()} ${MONTHS[date.getUTCMonth()]} ${date.getUTCFullYear()}`;
}

/** Such as "Sun 1 Nov 2026, 18:30". The day is the meeting's own, wherever the device is. */
export function meetingWhenInWords({ day, time }: { day: string; time: string }): string {
  return `${WEEKDAYS[new Date(day).getUTCDay()]} ${shortDateInWords(day)}, ${time}`;
}
