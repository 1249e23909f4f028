/**
 * Begins a sign-in: makes the address at Microsoft, and what is needed later to check the answer.
 */
import { MICROSOFT_CLIENT_ID, MICROSOFT_SCOPE } from '../../protocol/microsoftRegistration.ts';
import { isARecord, textIn } from '../../tools/records.ts';
import type { MicrosoftTransport } from './microsoftTransport.ts';
import { microsoftAddress } from './registration.ts';

export type MicrosoftPurpose = { kind: 'signIn' } | { kind: 'join'; invitation: string };

/** A sign-in under way. */
export type MicrosoftPending = {
  state: string;
  verifier: string;
  redirectAddress: string;
  tenant: string;
  startedAt: number;
  purpose: MicrosoftPurpose;
};

const RANDOM_BYTES = 32;

export async function microsoftAuthorizeRequest({
  tenant,
  redirectAddress,
  returnMode,
  purpose,
  startedAt,
}: Pick<MicrosoftPending, 'tenant' | 'redirectAddress' | 'purpose' | 'startedAt'> &
  Pick<MicrosoftTransport, 'returnMode'>): Promise<{ pending: MicrosoftPending; address: string }> {
  const state = randomText();
  const verifier = randomText();
  const digest = await crypto.subtle.digest('SHA-256', new TextEncoder().encode(verifier));
  const query = new URLSearchParams({
    client_id: MICROSOFT_CLIENT_ID,
    response_type: 'code',
    redirect_uri: redirectAddress,
    response_mode: returnMode,
    scope: MICROSOFT_SCOPE,
    state,
    code_challenge: base64url(new Uint8Array(digest)),
    code_challenge_method: 'S256',
    prompt: 'select_account',
  });
  const pending = { state, verifier, redirectAddress, tenant, startedAt, purpose };
  return { pending, address: `${microsoftAddress(tenant, 'authorize')}?${query.toString()}` };
}

/** Reads a sign-in under way from the page's storage. Null for anything else. */
export function readMicrosoftPending(given: unknown): MicrosoftPending | null {
  if (!isARecord(given)) return null;
  const [state, verifier, redirectAddress, tenant] = [
    textIn(given, 'state'),
    textIn(given, 'verifier'),
    textIn(given, 'redirectAddress'),
    textIn(given, 'tenant'),
  ];
  const { startedAt } = given;
  const purpose = readPurpose(given['purpose']);
  if (!state || !verifier || !redirectAddress || !tenant || !purpose) return null;
  if (typeof startedAt !== 'number') return null;
  return { state, verifier, redirectAddress, tenant, startedAt, purpose };
}

function readPurpose(given: unknown): MicrosoftPurpose | null {
  if (!isARecord(given)) return null;
  if (given['kind'] === 'signIn') return { kind: 'signIn' };
  const invitation = textIn(given, 'invitation');
  return given['kind'] === 'join' && invitation !== null ? { kind: 'join', invitation } : null;
}

function randomText(): string {
  return base64url(crypto.getRandomValues(new Uint8Array(RANDOM_BYTES)));
}

function base64url(bytes: Uint8Array): string {
  const text = btoa(String.fromCharCode(...bytes));
  return text.replaceAll('+', '-').replaceAll('/', '_').replaceAll('=', '');
}
