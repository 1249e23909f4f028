/**
 * vorbels's address. The desktop application can be set to use another vorbels than the build's.
 */
import { LIVE_VORBELS_URL } from '../../../protocol/settings.ts';
import { desktopBridge } from '../../device/desktop.ts';

function vorbelsAddressSetting(): string {
  return desktopBridge()?.vorbelsUrl || LIVE_VORBELS_URL;
}

/** The whole address, for the capture and finishing processes. */
export function vorbelsBaseAddress(): string {
  return new URL(vorbelsAddressSetting(), window.location.href).href.replace(/\/$/, '');
}

export function requestAddress(path: string, query?: Readonly<Record<string, string>>): string {
  const asked = query ? `?${new URLSearchParams(query).toString()}` : '';
  return vorbelsAddressSetting() + path + asked;
}
