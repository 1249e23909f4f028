/** The main process: the application's life, from its start to the quit that goes through. */
import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { DESKTOP_CHANNELS } from '../../protocol/bridge.ts';
import { tokenFileName, vorbelsAddress, windowsAppIdToSet } from './computer/desktopFacts.ts';
import { LIVE_UPLOAD_URL } from '../../protocol/settings.ts';
import { messageOf, traceOf } from '../shared/errors.ts';
import { followThePower } from './computer/powerWatch.ts';
import { every, realTimers } from '../../tools/timers.ts';
import { ASKED_AGAIN_EVERY_MILLISECONDS } from './computer/proxyTable.ts';
import { applicationMenu } from './applicationMenu.ts';
import { answerOnlyTheScreens } from './bridge/screenRequests.ts';
import { followTheWakes } from './computer/wakes.ts';
import { followTheCondition } from './computer/computerCondition.ts';
import { createComponents, type Components, type ComponentsParts } from './components.ts';
import { placesOf } from './places.ts';
import { answerBeforeQuit, followTheComputerGoingDown } from './quitting/overTheRuntime.ts';
import { answerCaptureRequests } from './requests/captureRequests.ts';
import { answerRecordingRequests } from './requests/recordingRequests.ts';
import { microphoneBeforePreparing } from './requests/microphonePermission.ts';
import type { AnswerRequests, ApplicationLife, DesktopRuntime } from './runtime/desktopRuntime.ts';
import { answerMicrosoftRequests } from './signIn/microsoftRequests.ts';
import { answerTokenRequests } from './signIn/tokenRequests.ts';
import { createTokenStore } from './signIn/tokenStore.ts';
import { APP_SCHEME, contentSecurityPolicy, screensMayHave } from './window/appProtocol.ts';
import { serveScreens } from './window/serveScreens.ts';

/** Gives a development run a data folder, and so a sign-in, of its own. */
const DEVELOPMENT_NAME = 'Ondraval Development';

const RECORDING_FILES = { name: 'MP4 or M4A recordings', extensions: ['mp4', 'm4a'] };

const DID_NOT_START = 'Ondraval did not start';
const OPEN_IT_AGAIN =
  'Open it again. If this keeps happening, contact your IT team and tell them what stands below.';

/**
 * `programsFolder` holds the built programs. Nothing is waited for before the lock is taken:
 * another start could open a second window.
 */
export function startTheApplication(runtime: DesktopRuntime, programsFolder: string): void {
  const { application } = runtime;
  // Whoever reads the output may go away, as a terminal does that is closed. A meeting must not end
  // with it.
  for (const output of [process.stdout, process.stderr]) output.on('error', () => {});

  /**
   * Quits, as an application left running without a window would hold the lock, and so stop every
   * later start.
   */
  async function giveUp(error: unknown): Promise<void> {
    log(`the application could not start: ${traceOf(error)}`);
    await runtime.dialogs.showAnError(DID_NOT_START, `${OPEN_IT_AGAIN}\n\n${messageOf(error)}`);
    application.quit();
  }

  try {
    const parts = prepareTheParts(runtime, programsFolder);
    const components = createComponents(parts);
    if (!application.takeTheOneCopyLock()) {
      application.quit();
      return;
    }
    followItsEnd(runtime, components);
    application
      .whenReady()
      .then(() => beginTheWork(parts, components))
      .catch(giveUp);
  } catch (error) {
    void giveUp(error);
  }
}

function prepareTheParts(runtime: DesktopRuntime, programsFolder: string): ComponentsParts {
  const { application, computer, pages } = runtime;
  if (!computer.isInstalled) application.setName(DEVELOPMENT_NAME);
  const places = placesOf(computer, application.name(), programsFolder);
  application.setDataFolder(places.dataFolder);
  pages.registerScheme(APP_SCHEME);
  const { ONDRAVAL_VORBELS_URL: setting } = computer.environment;
  return { runtime, places, vorbelsUrl: vorbelsAddress(computer.isInstalled, setting), log };
}

function followItsEnd({ application, computer }: DesktopRuntime, components: Components): void {
  const { broadcastShell, captureWatch, finishingWatch, questionWatch, updater } = components;
  application.on('beforeQuit', (event) => answerBeforeQuit(broadcastShell, event));
  application.on('willQuit', () => {
    captureWatch.end();
    updater.quitting();
    questionWatch.end();
    finishingWatch.end();
  });
  application.on('allWindowsClosed', () => {
    if (computer.platform === 'darwin') broadcastShell.allWindowsClosed();
    else application.quit();
  });
}

/** The power monitor's listeners run in the order in which they are added here. */
function beginTheWork(parts: ComponentsParts, components: Components): void {
  const { runtime, places, vorbelsUrl } = parts;
  const { application, computer, pages, power } = runtime;
  const { broadcastShell, captureWatch, finishingWatch, questionWatch, proxyTable } = components;

  serveScreens(pages, places.screensFolder, contentSecurityPolicy(vorbelsUrl));
  pages.allowPermissions(screensMayHave);
  // A dictionary would be fetched from the network.
  pages.setSpellCheckerLanguages([]);
  const answer = answerOnlyTheScreens(pages.answer);
  answerTheScreens(answer, parts, components);

  application.setMenu(applicationMenu(computer.platform === 'darwin', computer.isInstalled));
  const windowsAppId = windowsAppIdToSet(computer.platform, computer.isAWindowsStorePackage);
  if (windowsAppId !== null) application.setWindowsAppId(windowsAppId);
  log(
    `Ondraval ${computer.version}: screens from ${places.screensFolder}, vorbels at ${vorbelsUrl}`,
  );

  mkdirSync(places.runFolder, { recursive: true });
  void proxyTable.know([vorbelsUrl, LIVE_UPLOAD_URL]);
  every(realTimers, ASKED_AGAIN_EVERY_MILLISECONDS, () => void proxyTable.askAgain());
  captureWatch.start();
  questionWatch.start();
  followTheWakes(power, components);
  finishingWatch.start();
  followTheComputerGoingDown(power, broadcastShell);
  followThePower(power, components.powerWatch);
  components.updater.start();
  components.screens.show();
  showTheWindowWhenAsked(application, components);
}

/**
 * Called last: before the application is ready it can open no window, and a person can ask for one
 * already.
 */
function showTheWindowWhenAsked(
  application: ApplicationLife,
  { broadcastShell, screens }: Components,
): void {
  application.on('anotherStart', broadcastShell.openedAgain);
  application.on('activate', () => {
    const window = screens.current();
    // A window that is loading shows itself when it is ready.
    if (!window || (!window.isVisible() && !window.isLoading())) screens.show();
  });
}

function answerTheScreens(
  answer: AnswerRequests,
  { runtime, places, vorbelsUrl }: ComponentsParts,
  { broadcastShell, captureWatch, finishingWatch, screens }: Components,
): void {
  const { computer } = runtime;
  const { note } = captureWatch;
  const tokenFile = join(places.dataFolder, tokenFileName(vorbelsUrl));
  const store = createTokenStore(runtime.encryption, tokenFile);
  answerTokenRequests({ answer, store, finishing: finishingWatch, log });
  answerMicrosoftRequests({
    answer,
    runtime,
    showWindow: screens.show,
    appWindow: screens.current,
  });
  answer(DESKTOP_CHANNELS.screenReaderOn, () => {
    const { isOn, features } = runtime.accessibility();
    const found = `${isOn ? 'yes' : 'no'} (${features.join(', ') || 'none'})`;
    note(`Go live asked whether a screen reader is on: ${found}`);
    return isOn;
  });
  const vorbelsRules = { vorbelsAddress: vorbelsUrl, developmentRun: !computer.isInstalled };
  answerCaptureRequests(answer, {
    watch: captureWatch,
    shell: broadcastShell,
    beforePreparing: () =>
      microphoneBeforePreparing({ ...computer, microphone: runtime.microphone, note }),
    networkCheck: vorbelsRules,
    condition: followTheCondition(runtime.power, {
      platform: computer.platform,
      tellTheCapture: captureWatch.condition,
      note,
    }),
    log,
  });
  answerRecordingRequests(answer, {
    finishing: finishingWatch,
    chooseAFile: () => runtime.dialogs.chooseAFile(RECORDING_FILES, screens.current()),
    clock: Date.now,
    runFolder: places.runFolder,
    ...vorbelsRules,
    log,
  });
}

function log(line: string): void {
  console.log(`${new Date().toISOString()} ${line}`);
}
