/** The application's registration with Microsoft, and whose accounts may sign in to it. */
import { SETTINGS } from './settings.ts';

export const MICROSOFT_CLIENT_ID = SETTINGS.microsoftClientId;
export const MICROSOFT_SCOPE = `api://${MICROSOFT_CLIENT_ID}/access_as_user openid profile`;

export const ANY_ORGANISATION = 'organizations';
/** Microsoft's tenant for personal accounts, which vorbels never lets in. */
const PERSONAL_ACCOUNTS_TENANT = '9188040d-6c67-4c5b-b112-36a304b66dad';
const A_TENANT_ID = /^[0-9a-f]{8}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{12}$/;
const A_DOMAIN = /^(?!-)[a-z0-9-]+(?<!-)(\.(?!-)[a-z0-9-]+(?<!-))+$/;

/** The tenant must be given in lower case. */
export function isATenantLetIn(tenant: string): boolean {
  if (tenant === PERSONAL_ACCOUNTS_TENANT) return false;
  return tenant === ANY_ORGANISATION || A_TENANT_ID.test(tenant) || A_DOMAIN.test(tenant);
}
