/**
 * What the main process knows of the computer that it runs on and of the server that it talks to.
 */
import {
  BRIDGE_ARGUMENT,
  type DesktopFacts,
  type DesktopPlatform,
} from '../../../protocol/bridge.ts';
import { LIVE_VORBELS_URL, SETTINGS } from '../../../protocol/settings.ts';

const TOKEN_FILE_NAME = 'session-token';

const PLATFORMS: Partial<Record<string, DesktopPlatform>> = { darwin: 'mac', win32: 'windows' };
const SYSTEMS: Partial<Record<string, string>> = {
  darwin: 'Mac',
  win32: 'Windows',
  linux: 'Linux',
};

/** A drive or none, then a separator. */
const A_WHOLE_WINDOWS_PATH = /^([a-z]:)?[\\/]/i;

/** `system` is everywhere the runtime's own word, such as "win32". */
export function desktopPlatform(system: string): DesktopPlatform | null {
  return PLATFORMS[system] ?? null;
}

/** A council's IT tells its computers apart by their own names. */
export function deviceName(computersName: string | null, system: string): string {
  const systemInWords = SYSTEMS[system] ?? system;
  return computersName ? `${computersName} (${systemInWords})` : systemInWords;
}

/**
 * On Windows the runtime would choose the folder that a council's domain copies to every computer
 * where the person works, and the sign-in with it.
 */
export function dataFolderParent(
  system: string,
  localAppData: string | undefined,
  runtimesChoice: string,
): string {
  const isUsed =
    system === 'win32' && localAppData !== undefined && A_WHOLE_WINDOWS_PATH.test(localAppData);
  return isUsed ? localAppData : runtimesChoice;
}

/** `setting` is the value of ONDRAVAL_VORBELS_URL. Fails when it is no web address. */
export function vorbelsAddress(isInstalled: boolean, setting: string | undefined): string {
  if (isInstalled || !setting) return LIVE_VORBELS_URL;
  const { protocol, origin } = new URL(setting);
  if (protocol !== 'https:' && protocol !== 'http:') {
    throw new Error(`ONDRAVAL_VORBELS_URL must be an http or https address, not ${setting}`);
  }
  return origin;
}

/** Each server has a file of its own, so that none is ever sent the sign-in to another. */
export function tokenFileName(serverAddress: string): string {
  if (serverAddress === LIVE_VORBELS_URL) return TOKEN_FILE_NAME;
  const { protocol, host } = new URL(serverAddress);
  return `${TOKEN_FILE_NAME}-${(protocol + host).replaceAll(/[^A-Za-z0-9.-]/g, '-')}`;
}

export function bridgeArgument(facts: DesktopFacts): string {
  const { platform, device, vorbelsUrl, storePackage } = facts;
  const inOrder: DesktopFacts = { platform, device, vorbelsUrl, storePackage };
  return BRIDGE_ARGUMENT + encodeURIComponent(JSON.stringify(inOrder));
}

/** Null where no id may be set: Windows gives a Store package its own, and refuses another. */
export function windowsAppIdToSet(system: string, isAStorePackage: boolean): string | null {
  return system === 'win32' && !isAStorePackage ? SETTINGS.desktopAppId : null;
}
