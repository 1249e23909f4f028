import { expect, test, vi } from 'vitest';
import { createHandTimers } from '../../../testing/handTimers.ts';
import { createListeners } from '../runtime/chromium/listeners.ts';
import type { AppWindow, WindowEvents } from '../runtime/desktopRuntime.ts';
import { APP_START_ADDRESS } from './appProtocol.ts';
import { createScreensWindow } from './screensWindow.ts';

const CRASHED = { isCleanExit: false, reason: 'crashed' };

function openOne({ isBroadcasting = false } = {}) {
  const timers = createHandTimers();
  const events = createListeners<WindowEvents>();
  const did: string[] = [];
  let now = 0;
  const windowDoes = (name: string) => () => void did.push(name);
  const window = {
    on: events.on,
    load: (address: string) => void did.push(decodeURIComponent(address)),
    reload: windowDoes('reload'),
    isDestroyed: () => false,
    isMinimised: () => true,
    restore: windowDoes('restore'),
    show: windowDoes('show'),
    focus: windowDoes('focus'),
  } as unknown as AppWindow;
  const screens = createScreensWindow({
    runtime: {
      application: { comeToTheFront: windowDoes('come to the front') },
      computer: { platform: 'darwin', name: 'Room 3', isAWindowsStorePackage: false },
      pages: { openWindow: () => window },
      openInTheBrowser: async (address: string) => void did.push(`browser ${address}`),
    } as never,
    vorbelsUrl: 'https://vorbels.example',
    broadcastShell: { sessionMayEnd: (reasons: string) => void did.push(reasons) } as never,
    powerWatch: { happened: (event) => void did.push(event) },
    sessionEnding: windowDoes('updater'),
    isBroadcastUnderWay: () => isBroadcasting,
    note: () => {},
    complain: () => {},
    timers,
    clock: () => now,
  });
  screens.show();
  return {
    screens,
    tell: events.tell,
    pass(milliseconds: number) {
      now += milliseconds;
      timers.pass(milliseconds);
    },
    /** What has happened since this was last asked. */
    did: () => did.splice(0),
  };
}

test('the screens are loaded again after a crash, but not for ever', () => {
  const { tell, pass, did } = openOne({ isBroadcasting: true });
  expect(did()).toEqual([APP_START_ADDRESS]);
  const crash = (): string[] => {
    tell('pageGone', CRASHED);
    pass(1000);
    return did();
  };
  tell('pageGone', { isCleanExit: true, reason: 'clean-exit' });
  pass(1000);
  expect(did()).toEqual([]);
  expect([crash(), crash(), crash()].flat()).toEqual(['reload', 'reload', 'reload']);
  // After this wait, each of these three crashes is a minute old by the time of the next ones.
  pass(57_000);
  expect([crash(), crash(), crash()].flat()).toEqual(['reload', 'reload', 'reload']);
  const [problem] = crash();
  expect(problem).toContain('The broadcast is still running');
  expect(problem).toContain(`<a href="${APP_START_ADDRESS}">Try the graphical interface again</a>`);

  tell('navigated', APP_START_ADDRESS);
  expect(crash()).toEqual(['reload']);
});

test('screens without their bridge are not shown, and say so once', () => {
  const { tell, did } = openOne();
  did();
  tell('bridgeFailed', new Error('no argument'));
  tell('bridgeFailed', new Error('no argument'));
  const shown = did();
  expect(shown).toHaveLength(1);
  expect(shown[0]).toContain('Ondraval did not start properly.');
});

test('only secure pages open outside, and the session ends in the order that keeps its line', () => {
  const { screens, tell, did } = openOne();
  did();
  tell('newWindowAsked', 'http://example.com/');
  tell('newWindowAsked', 'mailto:someone@example.com');
  tell('newWindowAsked', 'https://example.com/');
  expect(did()).toEqual(['browser https://example.com/']);
  const preventDefault = vi.fn();
  tell('willNavigate', { preventDefault }, APP_START_ADDRESS);
  expect(preventDefault).not.toHaveBeenCalled();
  tell('willNavigate', { preventDefault }, 'https://example.com/');
  expect(preventDefault).toHaveBeenCalled();

  tell('query-session-end', ['shutdown', 'critical']);
  tell('session-end');
  expect(did()).toEqual(['shutdown, critical', 'sessionEnding', 'updater', 'shutdown', 'updater']);
  screens.show();
  expect(did()).toEqual(['restore', 'show', 'focus', 'come to the front']);
});
