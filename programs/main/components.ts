/**
 * Makes what lives as long as the application, and joins it together. Each may call those made after
 * it, but only once the application is ready.
 */
import { PUSHES } from '../../protocol/bridge.ts';
import { createPowerWatch, type PowerWatch } from './computer/powerWatch.ts';
import { addressesTheCallNames, createProxyTable, type ProxyTable } from './computer/proxyTable.ts';
import { createCaptureWatch, type CaptureWatch } from './children/captureWatch.ts';
import { createFinishing, type Finishing } from './finishing.ts';
import type { Places } from './places.ts';
import type { BroadcastShell } from './quitting/broadcastShell.ts';
import { createBroadcastShellOverTheRuntime } from './quitting/overTheRuntime.ts';
import { isUnderWay } from './quitting/whatIsKept.ts';
import type { DesktopRuntime } from './runtime/desktopRuntime.ts';
import { createUpdater, type Updater } from './updates/updater.ts';
import { createScreensWindow, type ScreensWindow } from './window/screensWindow.ts';

export type Components = {
  readonly captureWatch: CaptureWatch;
  readonly powerWatch: PowerWatch;
  readonly finishing: Finishing;
  readonly proxyTable: ProxyTable;
  readonly broadcastShell: BroadcastShell;
  readonly updater: Updater;
  readonly screens: ScreensWindow;
};

export type ComponentsParts = {
  readonly runtime: DesktopRuntime;
  readonly places: Places;
  readonly vorbelsUrl: string;
  readonly log: (line: string) => void;
};

const CAPTURE_PROCESS_NAME = 'Ondraval capture';
const RECORDING_FILES = { name: 'MP4 or M4A recordings', extensions: ['mp4', 'm4a'] };

export function createComponents({
  runtime,
  places,
  vorbelsUrl,
  log,
}: ComponentsParts): Components {
  const { runFolder } = places;
  let isBroadcasting = false;
  let isSending = false;

  const captureWatch: CaptureWatch = createCaptureWatch({
    startTheProcess: () =>
      runtime.startAChildProcess(
        places.captureProcess,
        places.captureArguments,
        CAPTURE_PROCESS_NAME,
      ),
    tellTheScreens: {
      status: (status) => screens.push(PUSHES.onStatus, status),
      level: (level) => screens.push(PUSHES.onLevel, level),
    },
    statusChanged(status) {
      broadcastShell.statusChanged(status);
      isBroadcasting = isUnderWay(status.phase);
      updater.busyChanged(isBroadcasting || isSending);
      finishing.statusChanged(status);
    },
    heldChanged: () => finishing.heldChanged(),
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
    captureWatch,
    tellTheScreens: (channel, value) => screens.push(channel, value),
    log,
    vorbelsAddress: vorbelsUrl,
    developmentRun: !runtime.computer.isInstalled,
    chooseAFile: () => runtime.dialogs.chooseAFile(RECORDING_FILES, screens.current()),
  });

  const proxyTable = createProxyTable({
    async resolveProxy(address) {
      await runtime.application.whenReady();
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

  const { manifestFile, dataFolder } = places;
  const updater = createUpdater({ runtime, manifestFile, dataFolder, log, note });

  const screens = createScreensWindow({
    runtime,
    vorbelsUrl,
    broadcastShell,
    powerWatch,
    sessionEnding: updater.sessionEnding,
    isBroadcastUnderWay: () => isUnderWay(captureWatch.latestStatus().phase),
    note,
    complain: console.error,
  });

  finishing.onSendingChanged(broadcastShell.sendingChanged);
  finishing.onSendingChanged((isSendingNow) => {
    isSending = isSendingNow;
    updater.busyChanged(isBroadcasting || isSending);
  });
  finishing.onRunToComeBackForChanged(broadcastShell.runToComeBackForChanged);

  return { captureWatch, powerWatch, finishing, proxyTable, broadcastShell, updater, screens };
}
