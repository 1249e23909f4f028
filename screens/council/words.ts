/** How the screens say what vorbels says in a word. */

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
