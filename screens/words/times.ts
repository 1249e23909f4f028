/** Times and lengths as the screens say them: London's time, on a 24-hour clock. */
const SECONDS_IN_A_MINUTE = 60;
const MINUTES_IN_AN_HOUR = 60;
const SECONDS_IN_AN_HOUR = SECONDS_IN_A_MINUTE * MINUTES_IN_AN_HOUR;
const ONE_DAY_MILLISECONDS = 86_400_000;

// With "hour12: false", midnight would be 24:00.
const LONDON = { timeZone: 'Europe/London', hourCycle: 'h23' } as const;
const HOUR_AND_MINUTE = { hour: '2-digit', minute: '2-digit' } as const;
const CLOCK = new Intl.DateTimeFormat('en-GB', { ...LONDON, ...HOUR_AND_MINUTE });
const CLOCK_WITH_SECONDS = new Intl.DateTimeFormat('en-GB', {
  ...LONDON,
  ...HOUR_AND_MINUTE,
  second: '2-digit',
});
const DAY = new Intl.DateTimeFormat('en-GB', { ...LONDON, day: 'numeric', month: 'long' });

export function countWord(count: number, unit: string): string {
  return `${count} ${unit}${count === 1 ? '' : 's'}`;
}

/** Such as "1 hour 5 minutes": in whole minutes, and below one minute in seconds. */
export function durationWords(seconds: number): string {
  if (seconds < SECONDS_IN_A_MINUTE) return countWord(seconds, 'second');
  const minutes = Math.floor(seconds / SECONDS_IN_A_MINUTE);
  if (minutes < MINUTES_IN_AN_HOUR) return countWord(minutes, 'minute');
  const left = minutes % MINUTES_IN_AN_HOUR;
  const hours = countWord(Math.floor(minutes / MINUTES_IN_AN_HOUR), 'hour');
  return left === 0 ? hours : `${hours} ${countWord(left, 'minute')}`;
}

export function twoDigits(number: number): string {
  return String(number).padStart(2, '0');
}

/** Such as "1:02:09", or "2:09" for less than an hour. */
export function clockDuration(seconds: number): string {
  const { hours, minutes, seconds: left } = lengthIn(seconds);
  return hours > 0
    ? `${hours}:${twoDigits(minutes)}:${twoDigits(left)}`
    : `${minutes}:${twoDigits(left)}`;
}

/** Such as "45 s", "12 min" or "1 h 05 min". */
export function shortLength(seconds: number): string {
  const { hours, minutes, seconds: left } = lengthIn(seconds);
  if (hours > 0) return `${hours} h ${twoDigits(minutes)} min`;
  return minutes > 0 ? `${minutes} min` : `${left} s`;
}

/** Such as "1 hour 9 seconds": exact to the second, without the units that are 0. */
export function lengthInWords(seconds: number): string {
  const { hours, minutes, seconds: left } = lengthIn(seconds);
  const said: string[] = [];
  if (hours > 0) said.push(countWord(hours, 'hour'));
  if (minutes > 0) said.push(countWord(minutes, 'minute'));
  if (left > 0 || said.length === 0) said.push(countWord(left, 'second'));
  return said.join(' ');
}

export function londonClock(atClock: number): string {
  return CLOCK.format(atClock);
}

export function londonClockWithSeconds(atClock: number): string {
  return CLOCK_WITH_SECONDS.format(atClock);
}

/** Such as "3 March". */
export function londonDay(atClock: number): string {
  return DAY.format(atClock);
}

/**
 * " at 14:05" for today, " on 3 March at 14:05" for an earlier day, and nothing for a time that is
 * missing or still to come.
 */
export function whenSaid(atClock: number, now: number): string {
  if (atClock <= 0 || atClock > now) return '';
  const isToday = londonDay(atClock) === londonDay(now) && now - atClock < ONE_DAY_MILLISECONDS;
  return isToday
    ? ` at ${londonClock(atClock)}`
    : ` on ${londonDay(atClock)} at ${londonClock(atClock)}`;
}

function lengthIn(seconds: number): { hours: number; minutes: number; seconds: number } {
  const whole = Math.max(0, Math.trunc(seconds));
  return {
    hours: Math.floor(whole / SECONDS_IN_AN_HOUR),
    minutes: Math.floor(whole / SECONDS_IN_A_MINUTE) % MINUTES_IN_AN_HOUR,
    seconds: whole % SECONDS_IN_A_MINUTE,
  };
}
