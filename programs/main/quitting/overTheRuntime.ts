/** Joins the broadcast shell to the application: its window, its questions, its tray icon. */
import { desktopPlatform } from '../computer/desktopFacts.ts';
import type {
  AppWindow,
  DesktopRuntime,
  PowerMonitor,
  Preventable,
  Tray,
} from '../runtime/desktopRuntime.ts';
import {
  createBroadcastShell,
  type BroadcastShell,
  type BroadcastShellParts,
} from './broadcastShell.ts';
import { ICON_PIXELS, ICON_SCALE, trayIconColour, trayIconPng } from './trayIcon.ts';

type JoinedHere =
  | 'platform'
  | 'windowIsVisible'
  | 'destroyWindow'
  | 'askAboutQuitting'
  | 'quit'
  | 'showTray'
  | 'removeTray'
  | 'powerSaveBlocker'
  | 'notify';

export type BroadcastShellOverTheRuntimeParts = Omit<BroadcastShellParts, JoinedHere> & {
  readonly runtime: DesktopRuntime;
  readonly appWindow: () => AppWindow | null;
};

const GO_AHEAD = 0;
const DO_NOT = 1;

export function createBroadcastShellOverTheRuntime({
  runtime,
  appWindow,
  ...parts
}: BroadcastShellOverTheRuntimeParts): BroadcastShell {
  const platform = desktopPlatform(runtime.computer.platform);
  let tray: Tray | null = null;

  function makeTheTray(): Tray {
    const made = runtime.showATray({
      png: trayIconPng(ICON_PIXELS, trayIconColour(platform)),
      scale: ICON_SCALE,
      isATemplate: platform === 'mac',
    });
    made.onClick(() => shell.trayClicked());
    return made;
  }

  const shell = createBroadcastShell({
    ...parts,
    platform,
    powerSaveBlocker: runtime.powerSaveBlocker,
    notify: runtime.notify,
    quit: runtime.application.quit,
    windowIsVisible: () => appWindow()?.isVisible() ?? false,
    destroyWindow: () => appWindow()?.destroy(),
    async askAboutQuitting(question) {
      const box = { ...question, defaultButton: DO_NOT };
      return (await runtime.dialogs.ask(box, appWindow())) === GO_AHEAD;
    },
    showTray(items, toolTip) {
      tray ??= makeTheTray();
      tray.setToolTip(toolTip);
      tray.setMenu(
        items.map(({ label, action }) => ({ label, press: () => shell.trayPressed(action) })),
      );
    },
    removeTray() {
      tray?.remove();
      tray = null;
    },
  });
  return shell;
}

/** Every quit begins here, whether the menu, the system or the shell asks for it. */
export function answerBeforeQuit(shell: BroadcastShell, event: Preventable): void {
  if (shell.quitAsked() === 'wait') event.preventDefault();
}

/** Hides the window where it may not close: its page goes on, and comes back as it was. */
export function answerWindowClose(
  shell: BroadcastShell,
  event: Preventable,
  window: Pick<AppWindow, 'hide'>,
): void {
  if (shell.windowClosing() === 'close') return;
  event.preventDefault();
  window.hide();
}

export function followTheComputerGoingDown(power: PowerMonitor, shell: BroadcastShell): void {
  power.on('shutdown', () => shell.computerGoingDown('shutdown or log out'));
}
