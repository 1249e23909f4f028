/**
 * The one window, which shows the screens. It may be closed and opened again any number of times,
 * so its page's crashes are counted here, for as long as the application runs.
 */
import { type DesktopFacts } from '../../../protocol/bridge.ts';
import { bridgeArgument, desktopPlatform, deviceName } from '../computer/desktopFacts.ts';
import { messageOf } from '../../shared/errors.ts';
import { followTheSessionEnding, type PowerWatch } from '../computer/powerWatch.ts';
import { realTimers, type Timers } from '../../../tools/timers.ts';
import type { BroadcastShell } from '../quitting/broadcastShell.ts';
import { answerWindowClose } from '../quitting/overTheRuntime.ts';
import type { AppWindow, DesktopRuntime, PageGone } from '../runtime/desktopRuntime.ts';
import { APP_START_ADDRESS, isAppAddress } from './appProtocol.ts';
import { BRIDGE_FAILED_PAGE, keepsCrashingPage, problemPageAddress } from './problemPage.ts';

export type ScreensWindow = {
  /** Null while there is none. */
  current(): AppWindow | null;
  /** Brings the window forward, and opens it when there is none. */
  show(): void;
  /** Shows the window without taking the focus. */
  showQuietly(): void;
  /** Sends the page a message, which is dropped when no page is there to hear it. */
  push(channel: string, value: unknown): void;
};

export type ScreensWindowParts = {
  readonly runtime: Pick<DesktopRuntime, 'application' | 'computer' | 'pages' | 'openInTheBrowser'>;
  readonly vorbelsUrl: string;
  readonly broadcastShell: BroadcastShell;
  readonly powerWatch: PowerWatch;
  /** Windows ends the session, or asks whether it may. */
  readonly sessionEnding: () => void;
  readonly isBroadcastUnderWay: () => boolean;
  /** A line for the capture's log. */
  readonly note: (line: string) => void;
  /** A line on standard error. */
  readonly complain: (line: string) => void;
  readonly timers?: Timers;
  /** The calendar clock. */
  readonly clock?: () => number;
};

/** Every page fits beside the full rail without scrolling sideways. */
const OPENING_SIZE = { width: 1200, height: 760 };
const SMALLEST_SIZE = { width: 360, height: 480 };
/** The screens' own background, so that the window does not flash white. */
const WINDOW_BACKGROUND = '#eef3f8';

const CRASH_RELOAD_DELAY_MILLISECONDS = 1000;
const CRASH_RELOAD_LIMIT = 3;
const CRASH_RELOAD_PERIOD_MILLISECONDS = 60_000;

export function createScreensWindow(parts: ScreensWindowParts): ScreensWindow {
  const { runtime, note, complain, timers = realTimers, clock = Date.now } = parts;
  const { computer } = runtime;
  let current: AppWindow | null = null;
  let recentCrashes: number[] = [];

  function open(): void {
    const facts: DesktopFacts = {
      platform: desktopPlatform(computer.platform),
      device: deviceName(computer.name, computer.platform),
      vorbelsUrl: parts.vorbelsUrl,
      storePackage: computer.isAWindowsStorePackage,
    };
    const window = runtime.pages.openWindow({
      size: OPENING_SIZE,
      smallestSize: SMALLEST_SIZE,
      title: 'Ondraval',
      background: WINDOW_BACKGROUND,
      bridgeArgument: bridgeArgument(facts),
    });
    current = window;
    window.on('readyToShow', () => window.show());
    window.on('close', (event) => answerWindowClose(parts.broadcastShell, event, window));
    window.on('unsavedWork', (event) => {
      if (parts.broadcastShell.unsavedWorkFound() === 'leave') event.preventDefault();
    });
    window.on('closed', () => void (current = null));
    followTheEndOfTheSession(window);
    followItsPage(window);
    window.load(APP_START_ADDRESS);
  }

  function followTheEndOfTheSession(window: AppWindow): void {
    window.on('query-session-end', (reasons) =>
      parts.broadcastShell.sessionMayEnd(reasons.join(', ')),
    );
    followTheSessionEnding(window, parts.powerWatch);
    window.on('query-session-end', parts.sessionEnding);
    window.on('session-end', parts.sessionEnding);
  }

  function followItsPage(window: AppWindow): void {
    let showsAProblem = false;

    window.on('willNavigate', (event, address) => {
      if (!isAppAddress(address)) event.preventDefault();
    });
    window.on('newWindowAsked', (address) => {
      if (!address.startsWith('https://')) return;
      runtime
        .openInTheBrowser(address)
        .catch((error: unknown) => complain(`${address} could not be opened: ${messageOf(error)}`));
    });
    window.on('bridgeFailed', (error) => {
      complain(`The bridge did not load: ${error.message}`);
      if (showsAProblem) return;
      showsAProblem = true;
      // Without their bridge, the screens would take themselves for a web page, and keep the token
      // as one does.
      window.load(problemPageAddress(BRIDGE_FAILED_PAGE));
    });
    window.on('pageGone', (gone) => {
      if (gone.isCleanExit) return;
      const now = clock();
      recentCrashes = recentCrashes.filter((at) => now - at < CRASH_RELOAD_PERIOD_MILLISECONDS);
      recentCrashes.push(now);
      complain(`The screens stopped (${gone.reason})`);
      timers.after(CRASH_RELOAD_DELAY_MILLISECONDS, () => showAgain(gone));
    });
    window.on('navigated', (address) => {
      if (!showsAProblem || !isAppAddress(address)) return;
      showsAProblem = false;
      recentCrashes = [];
    });

    function showAgain({ reason }: PageGone): void {
      if (window.isDestroyed()) return;
      const crashes = recentCrashes.length;
      if (crashes <= CRASH_RELOAD_LIMIT) {
        note(`the screens stopped (${reason}): loading them again`);
        window.reload();
        return;
      }
      showsAProblem = true;
      note(`the screens stopped ${crashes} times in a minute: showing the page that says so`);
      window.load(problemPageAddress(keepsCrashingPage(parts.isBroadcastUnderWay())));
    }
  }

  return {
    current: () => current,
    show() {
      if (!current) {
        open();
        return;
      }
      if (current.isMinimised()) current.restore();
      current.show();
      current.focus();
      if (computer.platform === 'darwin') runtime.application.comeToTheFront();
    },
    showQuietly() {
      if (current) current.showWithoutFocus();
      else open();
    },
    push(channel, value) {
      if (!current || current.isDestroyed() || current.hasCrashed()) return;
      current.push(channel, value);
    },
  };
}
