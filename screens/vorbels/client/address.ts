/** Where vorbels is: the desktop application may talk to another one than the build's. */
import { LIVE_VORBELS_URL } from '../../../protocol/settings.ts';
import { desktopBridge } from '../../device/desktop.ts';

function vorbelsAddressSetting(): string {
  return desktopBridge()?.vorbelsUrl || LIVE_VORBELS_URL;
}

/** The whole address, as the capture and the finishing are given it. */
export function vorbelsBaseAddress(): string {
  return new URL(vorbelsAddressSetting(), window.location.href).href.replace(/\/$/, '');
}

export function requestAddress(path: string, query?: Readonly<Record<string, string>>): string {
  const asked = query ? `?${new URLSearchParams(query).toString()}` : '';
  return vorbelsAddressSetting() + path + asked;
}
