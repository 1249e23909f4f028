/** Whether this browser can broadcast a meeting by itself. */
import { desktopBridge } from '../device/desktop.ts';
import { isTeamsView } from '../device/view.ts';

export type WhyNotThisBrowser = 'phoneOrTablet' | 'thisBrowser';

export const RECORDED_SOUND_TYPE = 'audio/webm;codecs=opus';
/** Earlier versions lose the beginning of the sound. */
const FIREFOX_LOWEST_VERSION = 148;

export type BrowserPage = {
  isSecureContext: boolean;
  navigator: Pick<Navigator, 'userAgent' | 'maxTouchPoints'> & { mediaDevices?: unknown };
  MediaRecorder?: { isTypeSupported(type: string): boolean };
};

export function whyThisBrowserCannotCapture(page: BrowserPage): WhyNotThisBrowser | null {
  const { userAgent, maxTouchPoints } = page.navigator;
  // An iPad calls itself a Mac, which has no touch screen.
  const isAnIpad = userAgent.includes('Macintosh') && maxTouchPoints > 1;
  if (isAnIpad || /Android|iPhone|iPad|iPod|Mobile/.test(userAgent)) return 'phoneOrTablet';
  const firefox = /\bFirefox\/(\d+)/.exec(userAgent);
  const canRecord =
    page.isSecureContext &&
    Boolean(page.navigator.mediaDevices) &&
    page.MediaRecorder?.isTypeSupported(RECORDED_SOUND_TYPE) === true;
  const isTooOld = firefox !== null && Number(firefox[1]) < FIREFOX_LOWEST_VERSION;
  return canRecord && !isTooOld ? null : 'thisBrowser';
}

export function browserMayCapture(): boolean {
  return !isTeamsView() && whyThisBrowserCannotCapture(window) === null;
}

export function broadcastsFromABrowser(): boolean {
  return desktopBridge() === null && browserMayCapture();
}
