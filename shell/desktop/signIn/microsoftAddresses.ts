/**
 * What the window may ask for of a sign-in with Microsoft: this application's own sign-in and its one
 * swap of a code for a token, to the letter. Anything else could sign the person in to another
 * application, or send what Microsoft gave them elsewhere.
 */
import { SETTINGS } from '../../../protocol/settings.ts';

export type SignInDetails = { readonly state: string; readonly redirectAddress: string };

const LOGIN_ORIGIN = new URL(SETTINGS.microsoftLoginUrl).origin;
const CLIENT_ID = SETTINGS.microsoftClientId;
const SCOPE = `api://${CLIENT_ID}/access_as_user openid profile`;

const ANY_ORGANISATION = 'organizations';
/** Microsoft's tenant of personal accounts, with which vorbels lets nobody in. */
const PERSONAL_ACCOUNTS_TENANT = '9188040d-6c67-4c5b-b112-36a304b66dad';
const A_TENANT_ID = /^[0-9a-f]{8}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{12}$/;
const A_DOMAIN = /^(?!-)[a-z0-9-]+(?<!-)(\.(?!-)[a-z0-9-]+(?<!-))+$/;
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
    query.get('client_id') === CLIENT_ID &&
    query.get('response_type') === 'code' &&
    query.get('response_mode') === 'query' &&
    query.get('scope') === SCOPE &&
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
    fields.get('client_id') === CLIENT_ID &&
    fields.get('grant_type') === 'authorization_code' &&
    fields.get('redirect_uri') === redirectAddress &&
    fields.get('scope') === SCOPE &&
    fields.get('code') !== '' &&
    fields.get('code_verifier') !== ''
  );
}

function microsoftAddress(address: unknown, of: 'authorize' | 'token'): URL | null {
  if (typeof address !== 'string') return null;
  const url = URL.parse(address);
  // What a parser would tidy up, Microsoft might read another way.
  if (url?.href !== address || url.origin !== LOGIN_ORIGIN) return null;
  if (url.username !== '' || url.password !== '' || address.includes('#')) return null;
  const [, tenant = '', what] = PATH.exec(url.pathname) ?? [];
  return what === of && isATenantLetIn(tenant) ? url : null;
}

function isATenantLetIn(tenant: string): boolean {
  if (tenant === PERSONAL_ACCOUNTS_TENANT) return false;
  return tenant === ANY_ORGANISATION || A_TENANT_ID.test(tenant) || A_DOMAIN.test(tenant);
}

/** A name given twice might be read one way here and another way by Microsoft. */
function hasExactly(fields: URLSearchParams, names: readonly string[]): boolean {
  return fields.size === names.length && names.every((name) => fields.has(name));
}
