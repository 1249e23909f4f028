/** Starts the Windows updater, in a copy that was packed to update itself. */
import { mkdir, rename } from 'node:fs/promises';
import { join } from 'node:path';
import { messageOf } from '../../../shared/errors.ts';
import { whenFree } from '../../../shared/files/whenFree.ts';
import { realTimers } from '../../../../tools/timers.ts';
import type { QuestionBox } from '../../runtime/desktopRuntime.ts';
import { digestAtOnce, digestOf } from '../digest.ts';
import { downloadInto, readFeed } from '../downloads.ts';
import { createLogAndNote, manifestIn, started, type StartUpdatesParts } from '../starting.ts';
import { runTool } from '../systemTool.ts';
import { windowsUpdatesSwitch } from '../updatesSwitch.ts';
import {
  doNotRunAgain,
  runAgainIfCutShort,
  startInstaller,
  whyItCannotBeInstalledOver,
} from './installer.ts';
import { keptTries } from './keptTries.ts';
import { signedFactsOf } from './signedFacts.ts';
import { createWindowsUpdates, type WindowsUpdates } from './windowsUpdates.ts';

const INSTALL_NOW = 1;
/** Whoever quits to open the application again in the middle of a meeting can say no. */
const INSTALL_QUESTION: QuestionBox = {
  message: 'An update to Ondraval is ready. Install it now?',
  detail:
    'It takes about a minute. Ondraval opens again when it is done, and cannot be used until then. Do not shut down until then.',
  buttons: ['Not now', 'Install now'],
  defaultButton: 0,
};

/** Null when this copy does not update itself. */
export async function startWindowsUpdates(
  parts: StartUpdatesParts,
): Promise<WindowsUpdates | null> {
  const { runtime, dataFolder, log, timers = realTimers, run = runTool } = parts;
  const { platform, environment, isInstalled, isAWindowsStorePackage } = runtime.computer;
  const facts = { platform, isInstalled, isFromAStore: isAWindowsStorePackage };
  const packed = windowsUpdatesSwitch(await manifestIn(parts.manifestFile), facts);
  if ('because' in packed) {
    log(`windows update: off, as ${packed.because}`);
    return null;
  }
  const logAndNote = createLogAndNote(parts);
  const folder = join(dataFolder, 'windows-update');
  const readyFolder = join(dataFolder, 'windows-update-ready');
  const emptyOrSay = (emptied: string) =>
    runtime.updates
      .removeFolder(emptied)
      .catch((error: unknown) =>
        logAndNote(`windows update: ${emptied} could not be emptied: ${messageOf(error)}`),
      );

  // This copy has started, so no installer needs to run again. Windows is told so before any
  // installer is removed.
  doNotRunAgain(environment);
  await emptyOrSay(folder);
  await emptyOrSay(readyFolder);

  const tries = keptTries(join(dataFolder, 'windows-update-tries.json'));
  const updates = createWindowsUpdates({
    ...packed,
    whyItCannotBeReplaced: () =>
      whyItCannotBeInstalledOver(runtime.updates.program, environment['LOCALAPPDATA']),
    readFeed: (feed, cut) => readFeed(runtime.fetch, feed, cut),
    download: (release, cut) => downloadInto(runtime.fetch, folder, 'update.exe', release, cut),
    digest: digestOf,
    signedFacts: (file) => signedFactsOf(file, run, environment),
    async keep(file, { version, build }) {
      const kept = join(readyFolder, `Ondraval-${version}-${build}-${Date.now()}.exe`);
      await mkdir(readyFolder, { recursive: true });
      await whenFree(() => rename(file, kept));
      return kept;
    },
    digestAtOnce,
    askToInstall: async () => (await runtime.dialogs.ask(INSTALL_QUESTION, null)) === INSTALL_NOW,
    runAgainIfCutShort(installer) {
      const why = runAgainIfCutShort(installer, environment);
      if (why === null) return;
      log(
        `windows update: Windows was not asked to run the installer again if it is cut short: ${why}`,
      );
    },
    startInstaller(installer) {
      try {
        startInstaller(installer, (error) =>
          log(`windows update: the installer did not start: ${error.message}`),
        );
      } catch (error) {
        // The installer never began, so nothing was cut short. Days later the file might be
        // another, and nobody would check it.
        doNotRunAgain(environment);
        throw error;
      }
    },
    triesOf: tries.of,
    noteTry: tries.note,
    now: () => performance.now(),
    clearUp: () => emptyOrSay(folder),
    log: logAndNote,
    timers,
  });
  return started(updates, parts);
}
