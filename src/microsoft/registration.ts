/** As what the application is registered with Microsoft, and whose accounts it takes. */
import { SETTINGS } from '../../protocol/settings.ts';

export const MICROSOFT_CLIENT_ID = SETTINGS.microsoftClientId;
export const MICROSOFT_SCOPE = `api://${MICROSOFT_CLIENT_ID}/access_as_user openid profile`;

const ANY_ORGANISATION = 'organizations';
/** Microsoft's tenant of personal accounts, with which vorbels lets nobody in. */
const PERSONAL_ACCOUNTS = '9188040d-6c67-4c5b-b112-36a304b66dad';
const A_TENANT_ID = /^[0-9a-f]{8}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{12}$/;
const A_DOMAIN = /^[a-z0-9]([a-z0-9-]*[a-z0-9])?(\.[a-z0-9]([a-z0-9-]*[a-z0-9])?)+$/;

/** It fails for a build whose setting is no organisation's. */
export function microsoftTenant(setting: string = SETTINGS.microsoftTenant): string {
  const tenant = setting.trim().toLowerCase();
  if (tenant === '' || tenant === ANY_ORGANISATION) return ANY_ORGANISATION;
  const isAnOrganisations = A_TENANT_ID.test(tenant) || A_DOMAIN.test(tenant);
  if (isAnOrganisations && tenant !== PERSONAL_ACCOUNTS) return tenant;
  throw new Error(
    `microsoftTenant must be an organisation's tenant ID or domain, not ${JSON.stringify(setting)}`,
  );
}

/** Null in an ordinary build. */
export function microsoftTenantNote(): string | null {
  const tenant = SETTINGS.microsoftTenant.trim();
  if (tenant === '' || tenant === ANY_ORGANISATION) return null;
  return `Development build: Microsoft sign-in accepts accounts from ${tenant.toLowerCase()} only.`;
}

export function microsoftAddress(tenant: string, route: 'authorize' | 'token'): string {
  return `${SETTINGS.microsoftLoginUrl}/${tenant}/oauth2/v2.0/${route}`;
}
