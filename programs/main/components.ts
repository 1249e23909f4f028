/**
 * Makes the parts that live as long as the application, and joins them together. A part may call
 * those made after it, but only once the application is ready.
 */
import { PUSHES } from '../../protocol/bridge.ts';
import { RUN_FOLDER_ARGUMENT } from '../../protocol/captureProtocol.ts';
import { createPowerWatch, type PowerWatch } from './computer/powerWatch.ts';
import { addressesTheCallNames, createProxyTable, type ProxyTable } from './computer/proxyTable.ts';
import { createCaptureWatch, type CaptureWatch } from './children/captureWatch.ts';
import { createFinishingWatch, type FinishingWatch } from './children/finishingWatch.ts';
import { createQuestionWatch, type QuestionWatch } from './children/questionLeftTwelveHours.ts';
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
  readonly finishingWatch: FinishingWatch;
  readonly questionWatch: QuestionWatch;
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
const FINISHING_PROCESS_NAME = 'Ondraval finishing';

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
      questionWatch.captureSays(status);
    },
    heldChanged: () => finishingWatch.heldChanged(),
    showTheWindow: () => screens.show(),
    log,
    waysFirst(call) {
      const addresses = addressesTheCallNames(call);
      return proxyTable.knows(addresses) ? null : proxyTable.know(addresses);
    },
  });
  const { note } = captureWatch;

  const powerWatch = createPowerWatch({ runFolder, tellTheCapture: captureWatch.power, log });

  const finishingWatch = createFinishingWatch({
    startTheProcess: () =>
      runtime.startAChildProcess(
        places.finishProcess,
        [RUN_FOLDER_ARGUMENT + runFolder, ...places.ffmpegArguments],
        FINISHING_PROCESS_NAME,
      ),
    whatTheCaptureHolds: captureWatch.held,
    recordingsChanged: () => screens.push(PUSHES.onRecordingsChanged, null),
    log,
    vorbelsAddress: vorbelsUrl,
    developmentRun: !runtime.computer.isInstalled,
  });

  const questionWatch = createQuestionWatch({ runFolder, captureWatch, log, clock: Date.now });

  const proxyTable = createProxyTable({
    async resolveProxy(address) {
      await runtime.application.whenReady();
      return runtime.resolveProxy(address);
    },
    changed(table) {
      captureWatch.ways(table);
      finishingWatch.ways(table);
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
    stopsWritten: finishingWatch.stopsWritten,
    cutTheSend: finishingWatch.quitting,
    quitGivenUp: finishingWatch.quitGivenUp,
    askWhetherToInstall: () => updater.askWhetherToInstall(),
  });

  const { manifestFile, dataFolder } = places;
  const updater: Updater = createUpdater({ runtime, manifestFile, dataFolder, log, note });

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

  finishingWatch.onSendingChanged(broadcastShell.sendingChanged);
  finishingWatch.onSendingChanged((isSendingNow) => {
    isSending = isSendingNow;
    updater.busyChanged(isBroadcasting || isSending);
  });
  finishingWatch.onRunToComeBackForChanged(broadcastShell.runToComeBackForChanged);

  return {
    captureWatch,
    powerWatch,
    finishingWatch,
    questionWatch,
    proxyTable,
    broadcastShell,
    updater,
    screens,
  };
}
