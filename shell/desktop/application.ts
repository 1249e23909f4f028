/**
 * The main process: makes what lives as long as the application, joins it together, and answers for
 * the application's life from its start to its last quit.
 */
import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { DESKTOP_CHANNELS, PUSHES } from '../../protocol/bridge.ts';
import { tokenFileName, vorbelsAddress, windowsAppIdToSet } from '../../protocol/desktopFacts.ts';
import { LIVE_UPLOAD_URL } from '../../protocol/settings.ts';
import { messageOf, traceOf } from '../shared/errors.ts';
import { createPowerWatch, followThePower } from '../shared/power/powerWatch.ts';
import { every, realTimers } from '../shared/timers.ts';
import {
  addressesTheCallNames,
  ASKED_AGAIN_EVERY_MILLISECONDS,
  createProxyTable,
} from '../shared/ways/proxyTable.ts';
import { applicationMenu } from './applicationMenu.ts';
import { answerOnlyTheScreens } from './bridge/screenRequests.ts';
import { createCaptureWatch, type CaptureWatch } from './children/captureWatch.ts';
import { followTheCondition } from './children/computerCondition.ts';
import { createFinishing } from './children/finishing.ts';
import { placesOf } from './places.ts';
import type { BroadcastShell } from './quitting/broadcastShell.ts';
import {
  answerBeforeQuit,
  createBroadcastShellOverTheRuntime,
  followTheComputerGoingDown,
} from './quitting/overTheRuntime.ts';
import { isUnderWay } from './quitting/whatIsKept.ts';
import { answerCaptureRequests } from './requests/captureRequests.ts';
import { microphoneBeforePreparing } from './requests/microphonePermission.ts';
import type { DesktopRuntime } from './runtime/desktopRuntime.ts';
import { answerMicrosoftRequests } from './signIn/microsoftRequests.ts';
import { answerTokenRequests } from './signIn/tokenRequests.ts';
import { createTokenStore } from './signIn/tokenStore.ts';
import { startMacUpdates } from './updates/mac/startMacUpdates.ts';
import type { Updates } from './updates/updateCycle.ts';
import { startWindowsUpdates } from './updates/windows/startWindowsUpdates.ts';
import type { WindowsUpdates } from './updates/windows/windowsUpdates.ts';
import { APP_SCHEME, contentSecurityPolicy, screensMayHave } from './window/appProtocol.ts';
import { createScreensWindow } from './window/screensWindow.ts';
import { serveScreens } from './window/serveScreens.ts';

/** So that a development run has a data folder, and a sign-in, of its own. */
const DEVELOPMENT_NAME = 'Ondraval Development';
const CAPTURE_PROCESS_NAME = 'Ondraval capture';
const RECORDING_FILES = { name: 'MP4 or M4A recordings', extensions: ['mp4', 'm4a'] };

const DID_NOT_START = 'Ondraval did not start';
const OPEN_IT_AGAIN =
  'Open it again. If this keeps happening, contact your IT team and tell them what stands below.';

/** Nothing is waited for before the lock is taken: another start could open a second window. */
export function startTheApplication(runtime: DesktopRuntime, programsFolder: string): void {
  const { application, computer, pages, power } = runtime;
  const { platform, isInstalled } = computer;
  const isAMac = platform === 'darwin';

  if (!isInstalled) application.setName(DEVELOPMENT_NAME);
  const places = placesOf(computer, application.name(), programsFolder);
  const { dataFolder, runFolder } = places;
  application.setDataFolder(dataFolder);
  pages.registerScheme(APP_SCHEME);
  const vorbelsUrl = vorbelsAddress(isInstalled, computer.environment['ONDRAVAL_VORBELS_URL']);

  let isBroadcasting = false;
  let isSending = false;
  let macUpdates: Updates | null = null;
  let windowsUpdates: WindowsUpdates | null = null;
  const isBusy = () => isBroadcasting || isSending;
  const tellTheUpdaters = (): void => {
    macUpdates?.busyChanged(isBusy());
    windowsUpdates?.busyChanged(isBusy());
  };

  // Each may call those made after it, but only once the application is ready.
  const captureWatch: CaptureWatch = createCaptureWatch({
    startTheProcess: () =>
      finishing.followTheCapture(
        runtime.startAChildProcess(
          places.captureProcess,
          places.captureArguments,
          CAPTURE_PROCESS_NAME,
        ),
      ),
    tellTheScreens: {
      status: (status) => screens.push(PUSHES.onStatus, status),
      level: (level) => screens.push(PUSHES.onLevel, level),
    },
    statusChanged(status) {
      broadcastShell.statusChanged(status);
      isBroadcasting = isUnderWay(status.phase);
      tellTheUpdaters();
    },
    showTheWindow: () => screens.show(),
    log,
    waysFirst(call) {
      const addresses = addressesTheCallNames(call);
      return proxyTable.knows(addresses) ? null : proxyTable.know(addresses);
    },
  });
  const { note } = captureWatch;
  const powerWatch = createPowerWatch({ runFolder, tellTheCapture: captureWatch.power, log });
  const finishing = createFinishing({
    startAChildProcess: runtime.startAChildProcess,
    processFile: places.finishProcess,
    runFolder,
    ffmpegArguments: places.ffmpegArguments,
    captureWatch: () => captureWatch,
    tellTheScreens: (channel, value) => screens.push(channel, value),
    log,
    vorbelsAddress: vorbelsUrl,
    developmentRun: !isInstalled,
    chooseAFile: () => runtime.dialogs.chooseAFile(RECORDING_FILES, screens.current()),
  });
  const proxyTable = createProxyTable({
    async resolveProxy(address) {
      await application.whenReady();
      return runtime.resolveProxy(address);
    },
    changed(table) {
      captureWatch.ways(table);
      finishing.ways(table);
    },
    log,
  });
  const broadcastShell: BroadcastShell = createBroadcastShellOverTheRuntime({
    runtime,
    appWindow: () => screens.current(),
    showWindow: () => screens.show(),
    showWindowQuietly: () => screens.showQuietly(),
    raiseStopAsked: () => screens.push(PUSHES.onStopAsked, null),
    note,
    log,
    stopsWritten: finishing.stopsWritten,
    cutTheSend: finishing.cutTheSend,
    quitGivenUp: finishing.quitGivenUp,
  });
  const screens = createScreensWindow({
    runtime,
    vorbelsUrl,
    broadcastShell,
    powerWatch,
    sessionEnding: () => windowsUpdates?.sessionEnding(),
    isBroadcastUnderWay: () => isUnderWay(captureWatch.latestStatus().phase),
    note,
    complain: console.error,
  });
  finishing.onSendingChanged(broadcastShell.sendingChanged);
  finishing.onSendingChanged((isSendingNow) => {
    isSending = isSendingNow;
    tellTheUpdaters();
  });
  finishing.onRunToComeBackForChanged(broadcastShell.runToComeBackForChanged);

  if (!application.takeTheOneCopyLock()) {
    application.quit();
    return;
  }
  application.on('anotherStart', screens.show);
  application.on('beforeQuit', (event) => answerBeforeQuit(broadcastShell, event));
  application.on('willQuit', () => {
    captureWatch.end();
    windowsUpdates?.quitting();
  });
  application.on('activate', () => {
    const window = screens.current();
    // One that is loading shows itself when it is ready.
    if (!window || (!window.isVisible() && !window.isLoading())) screens.show();
  });
  application.on('allWindowsClosed', () => {
    if (isAMac) broadcastShell.allWindowsClosed();
    else application.quit();
  });
  application.whenReady().then(beginTheWork).catch(giveUpStarting);

  /** The power monitor's listeners run in the order in which they are added here. */
  function beginTheWork(): void {
    serveScreens(pages, places.screensFolder, contentSecurityPolicy(vorbelsUrl));
    pages.allowPermissions(screensMayHave);
    // A dictionary would be fetched from the network.
    pages.setSpellCheckerLanguages([]);

    const answer = answerOnlyTheScreens(pages.answer);
    const tokenFile = join(dataFolder, tokenFileName(vorbelsUrl));
    const store = createTokenStore(runtime.encryption, tokenFile);
    answerTokenRequests({ answer, store, finishing, log });
    answerMicrosoftRequests({
      answer,
      runtime,
      showWindow: screens.show,
      appWindow: screens.current,
    });
    answer(DESKTOP_CHANNELS.screenReaderOn, () => {
      const { isOn, features } = runtime.accessibility();
      note(
        `Go live asked whether a screen reader is on: ${isOn ? 'yes' : 'no'} (${features.join(', ') || 'none'})`,
      );
      return isOn;
    });
    answerCaptureRequests(answer, {
      watch: captureWatch,
      shell: broadcastShell,
      beforePreparing: () =>
        microphoneBeforePreparing({ ...computer, microphone: runtime.microphone, note }),
      networkTest: { vorbelsAddress: vorbelsUrl, developmentRun: !isInstalled },
      condition: followTheCondition(power, {
        platform,
        tellTheCapture: captureWatch.condition,
        note,
      }),
      log,
    });
    application.setMenu(applicationMenu(isAMac, isInstalled));
    const windowsAppId = windowsAppIdToSet(platform, computer.isAWindowsStorePackage);
    if (windowsAppId !== null) application.setWindowsAppId(windowsAppId);
    log(
      `Ondraval ${computer.version}: screens from ${places.screensFolder}, vorbels at ${vorbelsUrl}`,
    );

    mkdirSync(runFolder, { recursive: true });
    void proxyTable.know([vorbelsUrl, LIVE_UPLOAD_URL]);
    every(realTimers, ASKED_AGAIN_EVERY_MILLISECONDS, () => void proxyTable.askAgain());
    captureWatch.start();
    finishing.start(answer, power, application);
    followTheComputerGoingDown(power, broadcastShell);
    followThePower(power, powerWatch);
    startTheUpdater().catch((error: unknown) =>
      log(`${isAMac ? 'mac' : 'windows'} update: could not start: ${messageOf(error)}`),
    );
    screens.show();
  }

  async function startTheUpdater(): Promise<void> {
    const parts = { runtime, manifestFile: places.manifestFile, dataFolder, isBusy, log, note };
    if (isAMac) macUpdates = await startMacUpdates(parts);
    if (platform === 'win32') windowsUpdates = await startWindowsUpdates(parts);
  }

  /** Left running, it would hold the lock without a window, and so every later start too. */
  async function giveUpStarting(error: unknown): Promise<void> {
    log(`the application could not start: ${traceOf(error)}`);
    await runtime.dialogs.showAnError(DID_NOT_START, `${OPEN_IT_AGAIN}\n\n${messageOf(error)}`);
    application.quit();
  }
}

function log(line: string): void {
  console.log(`${new Date().toISOString()} ${line}`);
}
