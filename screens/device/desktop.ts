/** The desktop's bridge, which a browser, a tablet and Teams don't have. */
import type { OndravalDesktop } from '../../protocol/bridge.ts';

declare global {
  interface Window {
    readonly ondravalDesktop?: OndravalDesktop;
  }
}

export function desktopBridge(): OndravalDesktop | null {
  return window.ondravalDesktop ?? null;
}
