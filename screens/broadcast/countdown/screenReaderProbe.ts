/**
 * Finds out whether a screen reader may be on. Nobody could hear the countdown's dialog and stop it
 * in time, so the dialog then waits for the officer. If the question fails, it waits too.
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
  // A web browser can't tell, so the countdown runs there.
  return tablet ? tabletScreenReaderOn(tablet.capture) : false;
}
