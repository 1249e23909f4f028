/** Playwright in the window's browser, which listens at no port. */
import { chromium, type Browser, type ConnectOverCDPTransport } from 'playwright-core';
import type { ChromiumRuntime } from '../../programs/main/runtime/chromium/chromiumRuntime.ts';

export async function playwrightOverALine(
  openALine: ChromiumRuntime['openALine'],
  ended: Promise<unknown>,
): Promise<Browser> {
  // Each has to find what Playwright makes of the one before it.
  const line = await openALine(
    (message) => void setImmediate(() => transport.onmessage?.(message)),
  );
  const transport: ConnectOverCDPTransport = { send: line.send, close() {} };
  void ended.then(() => transport.onclose?.());
  return chromium.connectOverCDP(transport);
}
