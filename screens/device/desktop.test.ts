import { afterEach, expect, test, vi } from 'vitest';
import { desktopBridge } from './desktop.ts';

afterEach(() => void vi.unstubAllGlobals());

test('a page outside the desktop application has no bridge', () => {
  vi.stubGlobal('window', {});
  expect(desktopBridge()).toBeNull();
});
