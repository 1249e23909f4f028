/** Times in a recording, written as hours, minutes and seconds in the editor and the agenda. */
import { twoDigits } from '../words/times.ts';

const HOURS_MINUTES_SECONDS = /^(\d{1,3}):([0-5]\d):([0-5]\d)$/;
const SECONDS_IN_AN_HOUR = 3600;
const SECONDS_IN_A_MINUTE = 60;

/** Such as "1:02:05". */
export function hoursMinutesSeconds(seconds: number): string {
  const whole = Math.floor(seconds);
  const minutes = Math.floor(whole / SECONDS_IN_A_MINUTE) % 60;
  return `${Math.floor(whole / SECONDS_IN_AN_HOUR)}:${twoDigits(minutes)}:${twoDigits(whole % 60)}`;
}

/** Gives seconds, or null for a text that is no such time. */
export function readHoursMinutesSeconds(text: string): number | null {
  const found = HOURS_MINUTES_SECONDS.exec(text.trim());
  if (found === null) return null;
  const [hours = 0, minutes = 0, seconds = 0] = found.slice(1).map(Number);
  return hours * SECONDS_IN_AN_HOUR + minutes * SECONDS_IN_A_MINUTE + seconds;
}

/** The editor counts in milliseconds, but shows whole seconds. */
export function timeShown(milliseconds: number): string {
  return hoursMinutesSeconds(milliseconds / 1000);
}

/**
 * A time that the officer typed, or one taken from the player, which is more exact than its text.
 */
export type Mark = { text: string; milliseconds: number | null };

export function markAt(milliseconds: number): Mark {
  return { text: timeShown(milliseconds), milliseconds };
}

export function markTyped(text: string): Mark {
  return { text, milliseconds: null };
}

export function millisecondsOf({ text, milliseconds }: Mark): number | null {
  if (milliseconds !== null) return milliseconds;
  const seconds = readHoursMinutesSeconds(text);
  return seconds === null ? null : seconds * 1000;
}
