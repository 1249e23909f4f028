/**
 * The addresses of the maker's other servers, for the screens and for the capture and finishing
 * processes.
 */
import { SETTINGS } from '../../protocol/settings.ts';

/** Council logos, recordings, waveforms and statistics, read without a token. */
export const ARCHIVE_ORIGIN = SETTINGS.archiveUrl;

const RTMPS = 'rtmps://';

export function councilLogoAddress(council: string): string {
  return `${ARCHIVE_ORIGIN}/static-assets/logos/${encodeURIComponent(council)}.png`;
}

/** The address of a council's file in the archive. The name may include folders. */
export function archivedFileAddress(council: string, file: string): string {
  return [ARCHIVE_ORIGIN, ...[council, ...file.split('/')].map(encodeURIComponent)].join('/');
}

/** Null for an address anywhere else. */
export function addressInTheArchive(value: unknown): string | null {
  return typeof value === 'string' && value.startsWith(`${ARCHIVE_ORIGIN}/`) ? value : null;
}

export function uploadServiceAddress(): string {
  return new URL(SETTINGS.uploadUrl, window.location.href).href.replace(/\/$/, '');
}

export function publishAddressFor(council: string, given: string | null): string {
  return rtmpsPublishAddress(SETTINGS.ingestHost, council, given);
}

/**
 * The sound of a meeting always goes inside TLS. An address that vorbels gives for another protocol
 * names the same server, which takes RTMPS at its usual port.
 */
export function rtmpsPublishAddress(
  defaultHost: string,
  council: string,
  given: string | null,
): string {
  const address = (given ?? '').trim();
  if (address.toLowerCase().startsWith(RTMPS)) return RTMPS + address.slice(RTMPS.length);
  const [, rest] = /^[a-z][a-z0-9+.-]*:\/\/(.*)$/is.exec(address) ?? [];
  const url = rest === undefined ? null : readTheAddress(`https://${rest}`);
  if (url && url.pathname.length > 1) return `${RTMPS}${url.hostname}:443${url.pathname}`;
  return `${RTMPS}${defaultHost}:443/${council}/${council}-live`;
}

/**
 * Gives an address only if it is safe to open: http becomes https, and anything else gives null.
 */
export function safeWebAddress(value: unknown): string | null {
  const url = typeof value === 'string' ? readTheAddress(value.trim()) : null;
  if (url?.protocol === 'http:') url.protocol = 'https:';
  return url?.protocol === 'https:' ? url.href : null;
}

/** The desktop application's window shows pictures of meetings from this server only. */
export function isALivePictureAddress(address: string): boolean {
  return readTheAddress(address)?.origin === new URL(SETTINGS.livePictureUrl).origin;
}

/** The address as it is shown beside a link's name. */
export function shortAddressText(address: string): string {
  const { host, pathname, search } = new URL(address);
  return host + pathname.replace(/\/$/, '') + search;
}

/** Chromium 111 has no `URL.parse`. */
function readTheAddress(text: string): URL | null {
  try {
    return new URL(text);
  } catch {
    return null;
  }
}
