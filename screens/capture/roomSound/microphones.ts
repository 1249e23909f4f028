/** Lists a browser's microphones, and finds the one that is in use. */

export type Microphone = { deviceId: string; name: string };

export type ListedDevice = Pick<MediaDeviceInfo, 'kind' | 'deviceId' | 'groupId' | 'label'>;

/** Entries with these ids only stand for another device in the list. */
const SKIPPED_IDS: readonly string[] = ['', 'default', 'communications'];
/** The name of such an entry begins like this, and then names the device that it stands for. */
const STANDS_FOR = /^(?:Default|Communications) - (?=.)/;

export function offeredMicrophones(listed: readonly ListedDevice[]): Microphone[] {
  return realMicrophones(listed).map(({ deviceId, label }) => ({ deviceId, name: label }));
}

/** Null when the browser chose a microphone that can't be told from the others. */
export function microphoneInUse(
  { deviceId = '', groupId = '' }: MediaTrackSettings,
  listed: readonly ListedDevice[],
): string | null {
  if (!SKIPPED_IDS.includes(deviceId)) return deviceId;
  const real = realMicrophones(listed);
  const itsGroup = real.filter((device) => groupId !== '' && device.groupId === groupId);
  if (itsGroup.length === 1) return itsGroup[0]?.deviceId ?? null;
  const label = microphones(listed).find((device) => device.deviceId === deviceId)?.label ?? '';
  if (!STANDS_FOR.test(label)) return null;
  const named = real.filter((device) => device.label === label.replace(STANDS_FOR, ''));
  return named.length === 1 ? (named[0]?.deviceId ?? null) : null;
}

function realMicrophones(listed: readonly ListedDevice[]): ListedDevice[] {
  return microphones(listed).filter(({ deviceId }) => !SKIPPED_IDS.includes(deviceId));
}

function microphones(listed: readonly ListedDevice[]): ListedDevice[] {
  return listed.filter(({ kind }) => kind === 'audioinput');
}
