/** The day and the clock in London, as vorbels writes them of its meetings. */

export type LondonMoment = {
  /** Such as "2026-03-05". */
  day: string;
  /** Such as "18:30". */
  time: string;
};

// Sweden writes its dates so.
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
