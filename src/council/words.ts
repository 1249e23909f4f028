/** How the screens say what vorbels says in a word, and the days and times that it gives. */

const ROLES_IN_WORDS: Readonly<Record<string, string>> = { admin: 'Admin', member: 'Member' };

const SIGN_IN_MEANS_IN_WORDS: Readonly<Record<string, string>> = {
  password: 'Password',
  invitation: 'Invitation code',
  microsoft: 'Microsoft account',
  master: 'Ondraval support',
  'master-microsoft': 'Ondraval support (Microsoft account)',
};

const PLATFORMS_IN_WORDS: Readonly<Record<string, string>> = {
  android: 'Android',
  ios: 'iPad or iPhone',
  mac: 'Mac',
  windows: 'Windows',
  web: 'Web browser',
};

/** A word that the table lacks stands for itself. */
export function roleInWords(role: string): string {
  return ROLES_IN_WORDS[role] ?? role;
}

export function signInMeansInWords(means: string): string {
  return SIGN_IN_MEANS_IN_WORDS[means] ?? means;
}

export function platformInWords(platform: string): string {
  return PLATFORMS_IN_WORDS[platform] ?? platform;
}

const LONG_DATE = new Intl.DateTimeFormat('en-GB', {
  timeZone: 'Europe/London',
  day: 'numeric',
  month: 'long',
  year: 'numeric',
});

/** "2 November 2026". A text that is no time is shown as it is. */
export function longDateInWords(time: string | number): string {
  const date = new Date(time);
  return Number.isNaN(date.getTime()) ? String(time) : LONG_DATE.format(date);
}

const WEEKDAYS = ['Sun', 'Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat'];
const MONTHS = 'Jan Feb Mar Apr May Jun Jul Aug Sep Oct Nov Dec'.split(' ');

/** "2 Nov 2026", by UTC. A text that is no time is shown as it is. */
export function shortDateInWords(text: string): string {
  const date = new Date(text);
  if (Number.isNaN(date.getTime())) return text;
  return `${date.getUTCDate()} ${MONTHS[date.getUTCMonth()]} ${date.getUTCFullYear()}`;
}

/** "Sun 1 Nov 2026, 18:30". The day is the meeting's own, wherever the device is. */
export function meetingWhenInWords({ day, time }: { day: string; time: string }): string {
  return `${WEEKDAYS[new Date(day).getUTCDay()]} ${shortDateInWords(day)}, ${time}`;
}
