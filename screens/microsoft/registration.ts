/** Whose Microsoft accounts this build takes, and where it signs them in. */
import { ANY_ORGANISATION, isATenantLetIn } from '../../protocol/microsoftRegistration.ts';
import { SETTINGS } from '../../protocol/settings.ts';

/** Fails for a build whose setting names no organisation. */
export function microsoftTenant(setting: string = SETTINGS.microsoftTenant): string {
  const tenant = setting.trim().toLowerCase() || ANY_ORGANISATION;
  if (isATenantLetIn(tenant)) return tenant;
  throw new Error(
    `microsoftTenant must be an organisation's tenant ID or domain, not ${JSON.stringify(setting)}`,
  );
}

/** A line that warns of a development build, or null. */
export function microsoftTenantNote(): string | null {
  const tenant = SETTINGS.microsoftTenant.trim();
  if (tenant === '' || tenant === ANY_ORGANISATION) return null;
  return `Development build: Microsoft sign-in accepts accounts from ${tenant.toLowerCase()} only.`;
}

export function microsoftAddress(tenant: string, route: 'authorize' | 'token'): string {
  return `${SETTINGS.microsoftLoginUrl}/${tenant}/oauth2/v2.0/${route}`;
}
