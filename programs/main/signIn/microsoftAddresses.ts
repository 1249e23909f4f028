/**
 * Which requests to Microsoft the window may have made: this application's own sign-in and its one
 * swap of a code for a token, to the letter. Anything else could sign the person in to another
 * application, or send what Microsoft gave them elsewhere.
 */
import {
  MICROSOFT_CLIENT_ID,
  MICROSOFT_SCOPE,
  isATenantLetIn,
} from '../../../protocol/microsoftRegistration.ts';
import { SETTINGS } from '../../../protocol/settings.ts';

export type SignInDetails = { readonly state: string; readonly redirectAddress: string };

const LOGIN_ORIGIN = new URL(SETTINGS.microsoftLoginUrl).origin;
const PATH = /^\/([A-Za-z0-9.-]+)\/oauth2\/v2\.0\/(authorize|token)$/;

const SIGN_IN_PARAMETERS = [
  'client_id',
  'response_type',
  'redirect_uri',
  'response_mode',
  'scope',
  'state',
  'code_challenge',
  'code_challenge_method',
  'prompt',
];
const SWAP_PARAMETERS = [
  'client_id',
  'grant_type',
  'code',
  'redirect_uri',
  'code_verifier',
  'scope',
];

/** Null when the address is not this application's own sign-in. */
export function signInDetails(address: unknown): SignInDetails | null {
  const query = microsoftAddress(address, 'authorize')?.searchParams;
  if (!query || !hasExactly(query, SIGN_IN_PARAMETERS)) return null;
  const state = query.get('state');
  const redirectAddress = query.get('redirect_uri');
  const isOurs =
    query.get('client_id') === MICROSOFT_CLIENT_ID &&
    query.get('response_type') === 'code' &&
    query.get('response_mode') === 'query' &&
    query.get('scope') === MICROSOFT_SCOPE &&
    query.get('code_challenge') !== '' &&
    query.get('code_challenge_method') === 'S256' &&
    query.get('prompt') === 'select_account';
  return isOurs && state && redirectAddress !== null ? { state, redirectAddress } : null;
}

export function isMicrosoftTokenAddress(address: unknown): address is string {
  const url = microsoftAddress(address, 'token');
  return url !== null && !url.href.includes('?');
}

/** Whether the form swaps the code of the sign-in that returned to this address, and no more. */
export function isSwapFor(form: unknown, redirectAddress: string): form is string {
  if (typeof form !== 'string') return false;
  const fields = new URLSearchParams(form);
  return (
    hasExactly(fields, SWAP_PARAMETERS) &&
    fields.toString() === form &&
    fields.get('client_id') === MICROSOFT_CLIENT_ID &&
    fields.get('grant_type') === 'authorization_code' &&
    fields.get('redirect_uri') === redirectAddress &&
    fields.get('scope') === MICROSOFT_SCOPE &&
    fields.get('code') !== '' &&
    fields.get('code_verifier') !== ''
  );
}

function microsoftAddress(address: unknown, of: 'authorize' | 'token'): URL | null {
  if (typeof address !== 'string') return null;
  const url = URL.parse(address);
  // An address that a parser would tidy up is refused: Microsoft might read it another way.
  if (url?.href !== address || url.origin !== LOGIN_ORIGIN) return null;
  if (url.username !== '' || url.password !== '' || address.includes('#')) return null;
  const [, tenant = '', what] = PATH.exec(url.pathname) ?? [];
  return what === of && isATenantLetIn(tenant) ? url : null;
}

/** A name given twice might be read one way here and another way by Microsoft. */
function hasExactly(fields: URLSearchParams, names: readonly string[]): boolean {
  return fields.size === names.length && names.every((name) => fields.has(name));
}
