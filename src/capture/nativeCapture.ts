/** This device's own capture, whichever stands behind it. */
import type { DesktopCapture } from '../../protocol/bridge.ts';
import { desktopBridge } from '../device/desktop.ts';
import { createDesktopCapture } from './desktopCapture.ts';
import type { DeviceCapture } from './deviceCapture.ts';
import { browserMayCapture } from './browserSupport.ts';
import type { DeviceKind } from './deviceKind.ts';

let made: { over: DesktopCapture; capture: DeviceCapture } | null = null;

/** Null in a browser, whose own capture is none of the device's. */
export function nativeCapture(): DeviceCapture | null {
  const over = desktopBridge()?.capture;
  if (!over) return null;
  if (made?.over !== over) made = { over, capture: createDesktopCapture(over) };
  return made.capture;
}

export function captureForThisDevice(): DeviceCapture | null {
  return nativeCapture();
}

export function deviceKind(): DeviceKind {
  return desktopBridge() !== null || browserMayCapture() ? 'computer' : 'tablet';
}
