/**
 * Whether a screen reader may be on: nobody could hear a countdown's dialog out and stop it in time,
 * so it then waits for the officer. In doubt it does.
 */
import { tabletScreenReaderOn } from '../../capture/tablet/tabletCapture.ts';
import { desktopBridge } from '../../device/desktop.ts';
import { tabletBridge } from '../../device/tablet.ts';
import { realTimers } from '../../../tools/timers.ts';

const ANSWERED_WITHIN_MILLISECONDS = 2000;

export async function screenReaderProbe(): Promise<boolean> {
  const late = new Promise<true>((settle) => {
    realTimers.after(ANSWERED_WITHIN_MILLISECONDS, () => settle(true));
  });
  return Promise.race([late, mayBeOn()]);
}

async function mayBeOn(): Promise<boolean> {
  return (await askTheDevice().catch(() => null)) !== false;
}

async function askTheDevice(): Promise<unknown> {
  const desktop = desktopBridge();
  if (desktop) return desktop.screenReaderOn();
  const tablet = tabletBridge();
  // A browser does not say.
  return tablet ? tabletScreenReaderOn(tablet.capture) : false;
}
