/** Dates, lengths and counts as the council's figures are told. */

const SHORT_MONTHS = 'Jan Feb Mar Apr May Jun Jul Aug Sep Oct Nov Dec'.split(' ');
const LONDON_DAY = new Intl.DateTimeFormat('en-CA', { timeZone: 'Europe/London' });

/** "2 Nov 2026", by UTC. A text that is no time is shown as it is. */
export function shortDateInWords(text: string): string {
  const date = new Date(text);
  if (Number.isNaN(date.getTime())) return text;
  return `${date.getUTCDate()} ${SHORT_MONTHS[date.getUTCMonth()]} ${date.getUTCFullYear()}`;
}

export function londonDayInWords(time: string): string {
  const date = new Date(time);
  return Number.isNaN(date.getTime()) ? time : shortDateInWords(LONDON_DAY.format(date));
}

/** With one decimal. */
export function hoursInWords(seconds: number): string {
  return (seconds / 3600).toFixed(1);
}

/** "Under a minute", "12 min", "1 h" or "1 h 31 min". */
export function durationInWords(seconds: number): string {
  const minutes = Math.round(seconds / 60);
  if (minutes < 1) return 'Under a minute';
  const [hours, left] = [Math.floor(minutes / 60), minutes % 60];
  if (hours === 0) return `${left} min`;
  return left === 0 ? `${hours} h` : `${hours} h ${left} min`;
}

export function countWords(count: number, one: string, many: string): string {
  return `${inFigures(count)} ${count === 1 ? one : many}`;
}

export function inFigures(count: number): string {
  return count.toLocaleString('en-GB');
}
