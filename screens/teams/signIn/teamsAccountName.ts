import { recordFromJson, textIn } from '../../../tools/records.ts';

/**
 * The account's name in a token of Microsoft's. It is only for showing, as nobody has checked the
 * token's signature.
 */
export function teamsAccountName(token: string): string | null {
  const [, payload = ''] = token.split('.');
  const facts = recordFromJson(textOfBase64Url(payload) ?? '');
  return (facts && textIn(facts, 'preferred_username')?.trim()) || null;
}

function textOfBase64Url(given: string): string | null {
  try {
    const bytes = atob(given.replaceAll('-', '+').replaceAll('_', '/'));
    return new TextDecoder().decode(Uint8Array.from(bytes, (byte) => byte.charCodeAt(0)));
  } catch {
    return null;
  }
}
