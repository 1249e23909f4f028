/** Finds the capture of the device that the page runs on. */
import { desktopBridge } from '../device/desktop.ts';
import { tabletBridge } from '../device/tablet.ts';
import { pageBrowserCapture } from './browser/pageBrowserCapture.ts';
import { browserMayCapture } from './browserSupport.ts';
import { createDesktopCapture } from './desktopCapture.ts';
import type { DeviceCapture } from './deviceCapture.ts';
import type { DeviceKind } from './deviceKind.ts';
import { createTabletCapture } from './tablet/tabletCapture.ts';

let made: { over: unknown; capture: DeviceCapture } | null = null;

/** The computer's or tablet's capture. Null in a browser, which only has its own. */
export function nativeCapture(): DeviceCapture | null {
  const tablet = tabletBridge();
  if (tablet) {
    const facts = tablet.platform === 'ios' ? { sendsOnlyWhileOpen: true } : {};
    return madeOnce(tablet.capture, (plugin) => createTabletCapture(plugin, facts));
  }
  const capture = desktopBridge()?.capture;
  return capture ? madeOnce(capture, createDesktopCapture) : null;
}

export function captureForThisDevice(): DeviceCapture | null {
  return nativeCapture() ?? (browserMayCapture() ? pageBrowserCapture() : null);
}

export function deviceKind(): DeviceKind {
  return desktopBridge() !== null || browserMayCapture() ? 'computer' : 'tablet';
}

function madeOnce<Over>(over: Over, make: (over: Over) => DeviceCapture): DeviceCapture {
  if (made?.over !== over) made = { over, capture: make(over) };
  return made.capture;
}
