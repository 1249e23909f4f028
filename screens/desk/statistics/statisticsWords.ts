/** The words for dates, lengths and counts in the council's figures. */
import { shortDateInWords, dayInLondon } from '../../words/days.ts';

export function londonDayInWords(time: string): string {
  const at = Date.parse(time);
  return Number.isNaN(at) ? time : shortDateInWords(dayInLondon(at));
}

/** In hours with one decimal. */
export function hoursInWords(seconds: number): string {
  return (seconds / 3600).toFixed(1);
}

/** Such as "Under a minute", "12 min", "1 h" or "1 h 31 min". */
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
