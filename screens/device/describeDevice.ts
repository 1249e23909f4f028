/** This device in words, for the list of places where a person is signed in. */
import { desktopBridge } from './desktop.ts';
import { tabletBridge } from './tablet.ts';

const LONGEST_DESCRIPTION = 128;

export async function describeThisDevice(): Promise<string> {
  const desktop = desktopBridge();
  if (desktop) return desktop.device.slice(0, LONGEST_DESCRIPTION);
  const tablet = tabletBridge();
  if (!tablet) return describeBrowser(navigator);
  try {
    const { maker, model } = await tablet.device();
    return [maker, model].filter(Boolean).join(' ').slice(0, LONGEST_DESCRIPTION);
  } catch {
    return 'Unknown device';
  }
}

function describeBrowser({
  userAgent,
  maxTouchPoints,
}: Pick<Navigator, 'userAgent' | 'maxTouchPoints'>): string {
  const system = systemOf(userAgent, maxTouchPoints);
  return system ? `Web browser on ${system}` : 'Web browser';
}

function systemOf(userAgent: string, maxTouchPoints: number): string | null {
  if (userAgent.includes('Android')) return 'Android';
  if (/iPhone|iPad|iPod/.test(userAgent)) return 'iOS';
  // An iPad calls itself a Mac, which has no touch screen.
  if (userAgent.includes('Macintosh')) return maxTouchPoints > 1 ? 'iOS' : 'Mac';
  return userAgent.includes('Windows') ? 'Windows' : null;
}
