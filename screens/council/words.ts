/** The screens' words for what vorbels says in a code word. */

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

/** A role that isn't in the table is shown as vorbels wrote it. */
export function roleInWords(role: string): string {
  return ROLES_IN_WORDS[role] ?? role;
}

export function signInMeansInWords(means: string): string {
  return SIGN_IN_MEANS_IN_WORDS[means] ?? means;
}

export function platformInWords(platform: string): string {
  return PLATFORMS_IN_WORDS[platform] ?? platform;
}
