/**
 * The tablet app's bridge: what its native side puts into the page before the screens start. A
 * browser, a computer and Teams don't have it.
 */
import type { CapturePlugin } from './capturePlugin.ts';

export type OndravalTablet = {
  platform: 'android' | 'ios';
  capture: CapturePlugin;
  /** Texts that outlive the page. */
  preferences: TextStore;
  /** The sign-in, in the device's secure storage. */
  signIn: {
    read(): Promise<string | null>;
    keep(token: string): Promise<void>;
    forget(): Promise<void>;
  };
  device(): Promise<{ maker: string; model: string }>;
  /** Tells each time the app comes to the front again. */
  onActive(listener: () => void): () => void;
  onBackButton(listener: () => void): () => void;
  minimise(): void;
  /** Opens the address in a browser inside the app. */
  openBrowser(address: string): Promise<void>;
  closeBrowser(): Promise<void>;
  onBrowserClosed(listener: () => void): () => void;
  /** Tells the address that opened the app, if one did. */
  onOpenedByAddress(listener: (address: string) => void): () => void;
  /**
   * Posts from the app itself, as Microsoft doesn't answer a page in a web view. Fails when
   * connecting, or waiting for more of the answer, takes longer than `withinMilliseconds`.
   */
  postForm(
    address: string,
    form: string,
    withinMilliseconds: number,
  ): Promise<{ status: number; body: string }>;
};

/** Texts by name. Each operation fails when the device refuses it. */
export type TextStore = {
  read(name: string): Promise<string | null>;
  keep(name: string, text: string): Promise<void>;
  forget(name: string): Promise<void>;
};

declare global {
  interface Window {
    readonly ondravalTablet?: OndravalTablet;
  }
}

export function tabletBridge(): OndravalTablet | null {
  return window.ondravalTablet ?? null;
}

export function isTabletApp(): boolean {
  return tabletBridge() !== null;
}

/** Which phone or tablet this is, or "web" everywhere else. */
export function phonePlatform(): 'android' | 'ios' | 'web' {
  return tabletBridge()?.platform ?? 'web';
}
