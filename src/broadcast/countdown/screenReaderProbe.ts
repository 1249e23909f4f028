/**
 * Whether a screen reader may be on: nobody could hear a countdown's dialog out and stop it in time,
 * so it then waits for the officer. In doubt it does.
 */
import { desktopBridge } from '../../device/desktop.ts';
import { isTabletApp } from '../../device/tablet.ts';
import { pageTimers } from '../../device/timers.ts';

const ANSWERED_WITHIN_MILLISECONDS = 2000;

export async function screenReaderProbe(): Promise<boolean> {
  const late = new Promise<true>((settle) => {
    pageTimers.after(ANSWERED_WITHIN_MILLISECONDS, () => settle(true));
  });
  return Promise.race([late, mayBeOn()]);
}

async function mayBeOn(): Promise<boolean> {
  return (await askTheDevice().catch(() => null)) !== false;
}

async function askTheDevice(): Promise<unknown> {
  const desktop = desktopBridge();
  if (desktop) return desktop.screenReaderOn();
  // A browser does not say; a tablet's answer comes with its capture.
  return isTabletApp() ? null : false;
}
