/** Keeps secrets out of text that came from outside, such as a server's words or an error. */

export const STRUCK_OUT = '<struck-out>';
export const IN_PLACE_OF_THE_TOKEN = '[the session token]';

/** A secret's spellings: itself and, when it differs, as it stands in an address. */
export function formsOfASecret(secret: string): string[] {
  if (secret === '') return [];
  // Half of a surrogate pair cannot be encoded for an address.
  if (!secret.isWellFormed()) return [secret];
  return [...new Set([secret, encodeURIComponent(secret)])];
}

/** The text without the given forms, however an address spells their characters. */
export function strikeOutSecrets(
  text: string,
  forms: Iterable<string>,
  inTheirPlace = STRUCK_OUT,
): string {
  // The longest first, so that no short form leaves the rest of a longer one standing; and all in
  // one pass, so that no form is looked for in the marks that stand for another.
  const longestFirst = [...new Set(forms)].sort((one, other) => other.length - one.length);
  if (longestFirst.length === 0) return text;
  return text.replace(new RegExp(longestFirst.map(inAnySpelling).join('|'), 'gu'), inTheirPlace);
}

/** Servers differ in which characters they percent-encode, and in the case of the digits. */
function inAnySpelling(secret: string): string {
  return Array.from(secret, (character) => {
    const encoded = Buffer.from(character).toString('hex').replace(/../g, '%$&');
    const itself = `\\u{${character.codePointAt(0)?.toString(16)}}`;
    return character === ' ' ? `(?: |\\+|%20)` : `(?:${itself}|(?i:${encoded}))`;
  }).join('');
}
