/**
 * Chromium loads no page of a scheme that it doesn't know. So on the way to the browser, each host
 * of the application's own scheme is replaced by an invented https host that nothing else can
 * answer for.
 */

export type Addresses = {
  /** Replaces every address in the text, also one that stands inside another. */
  forTheBrowser(text: string): string;
  fromTheBrowser(address: string): string;
  /** Matches every address of the scheme, as the browser has them. */
  readonly pattern: string;
};

export function addressesOf(scheme: string): Addresses {
  const invented = `.${scheme}.invalid`;
  const ours = new RegExp(`(?<![a-z])${scheme}(://|%3A%2F%2F)([a-z0-9-]+)`, 'g');
  const theirs = new RegExp(`^https://([a-z0-9-]+)\\${invented}(?=[/?#]|$)`);
  return {
    forTheBrowser: (text) => text.replaceAll(ours, `https$1$2${invented}`),
    fromTheBrowser: (address) => address.replace(theirs, `${scheme}://$1`),
    pattern: `https://*${invented}/*`,
  };
}
