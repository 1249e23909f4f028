/**
 * The application's own scheme, on which the screens are served, so that their page has an origin
 * of its own, and no more rights than a web page.
 */
import { resolve, sep } from 'node:path';
import { SETTINGS } from '../../../protocol/settings.ts';

export const APP_SCHEME = 'app';
const APP_HOST = 'ondraval';
export const APP_START_ADDRESS = `${APP_SCHEME}://${APP_HOST}/index.html`;

/** What the screens may do, in the web engine's words. */
const PERMITTED = [
  // The screens' Copy buttons need it.
  'clipboard-sanitized-write',
  // A council's network may reach our servers at an address of its own. The content security policy
  // says which servers the screens may connect to.
  'local-network-access',
  'local-network',
  'loopback-network',
];

export function isAppAddress(address: string | null): boolean {
  const url = address === null ? null : URL.parse(address);
  return url?.protocol === `${APP_SCHEME}:` && url.host === APP_HOST;
}

/** Null for an address that reaches nothing inside the folder. */
export function appFileFor(screensFolder: string, address: string): string | null {
  if (!isAppAddress(address)) return null;
  const path = decoded(new URL(address).pathname);
  if (path === null) return null;
  const folder = resolve(screensFolder);
  const file = resolve(folder, `.${path === '/' ? '/index.html' : path}`);
  return file.startsWith(folder + sep) ? file : null;
}

function decoded(path: string): string | null {
  try {
    return decodeURIComponent(path);
  } catch {
    return null;
  }
}

export function screensMayHave(permission: string, address: string): boolean {
  return PERMITTED.includes(permission) && isAppAddress(address);
}

export function contentSecurityPolicy(vorbelsUrl: string): string {
  const [archive, transcription, livePicture, vorbels] = [
    SETTINGS.archiveUrl,
    SETTINGS.transcriptionUrl,
    SETTINGS.livePictureUrl,
    vorbelsUrl,
  ].map((address) => new URL(address).origin);
  return [
    "default-src 'none'",
    "script-src 'self'",
    // The kit that the screens' controls are made from adds a style element of its own.
    "style-src 'self' 'unsafe-inline'",
    `img-src 'self' data: ${archive} ${livePicture}`,
    `media-src 'self' ${archive}`,
    "font-src 'self' data:",
    `connect-src ${vorbels} ${transcription} ${archive}`,
    "base-uri 'none'",
    "form-action 'none'",
    "frame-ancestors 'none'",
  ].join('; ');
}
