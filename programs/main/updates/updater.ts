/**
 * Starts the updater of the system that the application runs on, if it has one, and passes on what
 * it must know.
 */
import { messageOf } from '../../shared/errors.ts';
import { startMacUpdates } from './mac/startMacUpdates.ts';
import type { StartUpdatesParts } from './starting.ts';
import type { Updates } from './updateCycle.ts';
import { startWindowsUpdates } from './windows/startWindowsUpdates.ts';
import type { WindowsUpdates } from './windows/windowsUpdates.ts';

export type Updater = {
  /** Nothing else waits for this start, or fails with it. */
  start(): void;
  /** Nothing is looked at, downloaded or handed over while a broadcast or a send is under way. */
  busyChanged(isBusy: boolean): void;
  /** Windows ends the session, or asks whether it may. */
  sessionEnding(): void;
  /** Asked before the application ends. Gives false at once when no update waits for an answer. */
  askWhetherToInstall(): Promise<boolean>;
  quitting(): void;
};

export function createUpdater(parts: Omit<StartUpdatesParts, 'isBusy'>): Updater {
  const { platform } = parts.runtime.computer;
  let isBusy = false;
  let forMac: Updates | null = null;
  let forWindows: WindowsUpdates | null = null;

  async function startTheSystems(): Promise<void> {
    const started = { ...parts, isBusy: () => isBusy };
    if (platform === 'darwin') forMac = await startMacUpdates(started);
    if (platform === 'win32') forWindows = await startWindowsUpdates(started);
  }

  return {
    start() {
      const name = platform === 'darwin' ? 'mac update' : 'windows update';
      startTheSystems().catch((error: unknown) =>
        parts.log(`${name}: could not start: ${messageOf(error)}`),
      );
    },
    busyChanged(isBusyNow) {
      isBusy = isBusyNow;
      forMac?.busyChanged(isBusy);
      forWindows?.busyChanged(isBusy);
    },
    sessionEnding: () => forWindows?.sessionEnding(),
    askWhetherToInstall: async () => (await forWindows?.askWhetherToInstall()) ?? false,
    quitting: () => forWindows?.quitting(),
  };
}
