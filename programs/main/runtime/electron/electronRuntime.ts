/**
 * The platform as Electron gives it. Each operation here only calls one of Electron's, so that
 * reading it is enough to trust it. Whatever decides anything stands outside, where tests run it
 * over the other runtime.
 */
import * as fs from 'node:fs';
import { createRequire } from 'node:module';
import { hostname } from 'node:os';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import {
  app,
  autoUpdater,
  BrowserWindow,
  dialog,
  ipcMain,
  Menu,
  nativeImage,
  net,
  Notification,
  powerMonitor,
  powerSaveBlocker,
  protocol,
  safeStorage,
  session,
  shell,
  systemPreferences,
  Tray,
  utilityProcess,
  type MessageBoxOptions,
  type OpenDialogOptions,
} from 'electron';
import type {
  ApplicationEvents,
  AppWindow,
  ChildProcessEvents,
  DesktopRuntime,
  PowerMonitorEvents,
  QuestionBox,
  WindowEvents,
  WindowSettings,
} from '../desktopRuntime.ts';

/**
 * With these of Chromium's arguments, any program on a Mac could run its own code as Ondraval, with
 * its microphone and its sign-in. None of Electron's fuses, which switch its features off in a
 * release, takes them away.
 */
const NOT_FOR_AN_INSTALLED_COPY = [
  'remote-debugging-port',
  'remote-debugging-pipe',
  'browser-subprocess-path',
  'gpu-launcher',
  'renderer-cmd-prefix',
  'utility-cmd-prefix',
];

/** `programsFolder` holds the bridge's script. */
export function createElectronRuntime(programsFolder: string): DesktopRuntime {
  const windows = new Map<AppWindow, BrowserWindow>();

  // Chromium reads its arguments only after this.
  if (app.isPackaged) {
    for (const name of NOT_FOR_AN_INSTALLED_COPY) app.commandLine.removeSwitch(name);
  }

  function openWindow(settings: WindowSettings): AppWindow {
    const window = new BrowserWindow({
      ...settings.size,
      minWidth: settings.smallestSize.width,
      minHeight: settings.smallestSize.height,
      title: settings.title,
      backgroundColor: settings.background,
      show: false,
      autoHideMenuBar: true,
      webPreferences: {
        preload: join(programsFolder, 'bridge.cjs'),
        additionalArguments: [settings.bridgeArgument],
        sandbox: true,
        contextIsolation: true,
        nodeIntegration: false,
        spellcheck: false,
      },
    });
    const { webContents } = window;
    const listenFor: ListenFor<WindowEvents> = {
      readyToShow: (listener) => window.once('ready-to-show', listener),
      close: (listener) => window.on('close', listener),
      unsavedWork: (listener) => webContents.on('will-prevent-unload', listener),
      closed: (listener) => window.on('closed', listener),
      'query-session-end': (listener) =>
        window.on('query-session-end', ({ reasons }) => listener(reasons)),
      'session-end': (listener) => window.on('session-end', () => listener()),
      willNavigate: (listener) =>
        webContents.on('will-navigate', (event) => listener(event, event.url)),
      navigated: (listener) => webContents.on('did-navigate', (_event, url) => listener(url)),
      newWindowAsked: (listener) =>
        webContents.setWindowOpenHandler(({ url }) => {
          listener(url);
          return { action: 'deny' };
        }),
      bridgeFailed: (listener) =>
        webContents.on('preload-error', (_event, _path, error) => listener(error)),
      pageGone: (listener) =>
        webContents.on('render-process-gone', (_event, { reason }) =>
          listener({ isCleanExit: reason === 'clean-exit', reason }),
        ),
    };
    const opened: AppWindow = {
      on: (event, listener) => void listenFor[event](listener),
      load: (address) => void window.loadURL(address).catch(() => {}),
      reload: () => webContents.reload(),
      push: (channel, value) => webContents.send(channel, value),
      isDestroyed: () => window.isDestroyed(),
      isVisible: () => window.isVisible(),
      isMinimised: () => window.isMinimized(),
      isLoading: () => webContents.isLoading(),
      hasCrashed: () => webContents.isCrashed(),
      show: () => window.show(),
      showWithoutFocus: () => window.showInactive(),
      hide() {
        if (!window.isFullScreen()) {
          window.hide();
          return;
        }
        // On a Mac, hiding a window in full screen would leave a black screen.
        window.once('leave-full-screen', () => window.hide());
        window.setFullScreen(false);
      },
      focus: () => window.focus(),
      restore: () => window.restore(),
      destroy: () => window.destroy(),
      keepOnTop: (isOnTop) => window.setAlwaysOnTop(isOnTop),
    };
    windows.set(opened, window);
    window.once('closed', () => windows.delete(opened));
    return opened;
  }

  const listenForTheApplications: ListenFor<ApplicationEvents> = {
    anotherStart: (listener) => app.on('second-instance', () => listener()),
    beforeQuit: (listener) => app.on('before-quit', listener),
    willQuit: (listener) => app.on('will-quit', () => listener()),
    activate: (listener) => app.on('activate', () => listener()),
    allWindowsClosed: (listener) => app.on('window-all-closed', listener),
  };
  const listenForThePowers: ListenFor<PowerMonitorEvents> = {
    suspend: (listener) => powerMonitor.on('suspend', listener),
    resume: (listener) => powerMonitor.on('resume', listener),
    shutdown: (listener) => powerMonitor.on('shutdown', listener),
    onMains: (listener) => powerMonitor.on('on-ac', listener),
    onBattery: (listener) => powerMonitor.on('on-battery', listener),
    thermalState: (listener) =>
      powerMonitor.on('thermal-state-change', ({ state }) => listener(state)),
    speedLimit: (listener) => powerMonitor.on('speed-limit-change', ({ limit }) => listener(limit)),
  };

  return {
    computer: {
      platform: process.platform,
      name: hostname(),
      environment: process.env,
      commandLine: process.argv,
      isInstalled: app.isPackaged,
      isAWindowsStorePackage: process.windowsStore,
      version: app.getVersion(),
      applicationDataFolder: app.getPath('appData'),
      applicationFolder: app.getAppPath(),
      resourcesFolder: process.resourcesPath,
    },
    application: {
      name: () => app.getName(),
      setName: (name) => app.setName(name),
      setDataFolder(folder) {
        // Electron takes no folder that isn't there.
        fs.mkdirSync(folder, { recursive: true });
        app.setPath('userData', folder);
      },
      takeTheOneCopyLock: () => app.requestSingleInstanceLock(),
      whenReady: () => app.whenReady(),
      on: (event, listener) => void listenForTheApplications[event](listener),
      quit: () => app.quit(),
      comeToTheFront: () => app.focus({ steal: true }),
      setMenu: (menu) => Menu.setApplicationMenu(Menu.buildFromTemplate(menu)),
      setWindowsAppId: (id) => app.setAppUserModelId(id),
    },
    pages: {
      registerScheme: (scheme) =>
        protocol.registerSchemesAsPrivileged([
          {
            scheme,
            privileges: {
              standard: true,
              secure: true,
              supportFetchAPI: true,
              corsEnabled: true,
              // Without this, a page's sound expects its whole file before it begins, which
              // `handle` never gives.
              stream: true,
            },
          },
        ]),
      serve: (scheme, answer) => protocol.handle(scheme, ({ url }) => answer(url)),
      readFile: (path) => net.fetch(pathToFileURL(path).href),
      allowPermissions(mayHave) {
        const { defaultSession } = session;
        defaultSession.setPermissionRequestHandler(
          (_page, permission, callback, { requestingUrl }) =>
            callback(mayHave(permission, requestingUrl)),
        );
        defaultSession.setPermissionCheckHandler((_page, permission, requestingOrigin) =>
          mayHave(permission, requestingOrigin),
        );
      },
      setSpellCheckerLanguages: (languages) =>
        session.defaultSession.setSpellCheckerLanguages(languages),
      answer: (channel, answer) =>
        ipcMain.handle(channel, ({ senderFrame, sender }, ...given: unknown[]) =>
          answer(
            {
              address: senderFrame?.url ?? null,
              push: (pushed, value) => sender.send(pushed, value),
            },
            ...given,
          ),
        ),
      openWindow,
    },
    dialogs: {
      async ask(question, over) {
        const window = over && windows.get(over);
        const options = messageBoxOf(question);
        const { response } = await (window
          ? dialog.showMessageBox(window, options)
          : dialog.showMessageBox(options));
        return response;
      },
      async chooseAFile({ name, extensions }, over) {
        const window = over && windows.get(over);
        const options: OpenDialogOptions = {
          properties: ['openFile'],
          filters: [{ name, extensions: [...extensions] }],
        };
        const { filePaths } = await (window
          ? dialog.showOpenDialog(window, options)
          : dialog.showOpenDialog(options));
        return filePaths.length === 1 ? (filePaths[0] ?? null) : null;
      },
      showAnError: async (title, message) => dialog.showErrorBox(title, message),
    },
    power: {
      on: (event, listener) => void listenForThePowers[event](listener),
      isOnBattery: () => powerMonitor.isOnBatteryPower(),
      thermalState: () => powerMonitor.getCurrentThermalState(),
    },
    powerSaveBlocker: {
      start: (kind) => powerSaveBlocker.start(kind),
      stop: (request) => void powerSaveBlocker.stop(request),
    },
    microphone: {
      ask: () => systemPreferences.askForMediaAccess('microphone'),
      status: () => systemPreferences.getMediaAccessStatus('microphone'),
    },
    // These operations are deprecated, but look for the key afresh each time. Their successors look
    // once, and a Mac's keychain may be unlocked later than that.
    encryption: {
      isAvailable: () => safeStorage.isEncryptionAvailable(),
      encrypt: (text) => safeStorage.encryptString(text),
      decrypt: (bytes) => safeStorage.decryptString(Buffer.from(bytes)),
    },
    startAChildProcess(file, processArguments, name) {
      const child = utilityProcess.fork(file, [...processArguments], {
        serviceName: name,
        stdio: 'inherit',
      });
      // An error that nobody listens for would put up a box in the middle of a meeting. The exit is
      // told after it.
      child.on('error', (type, location) => console.error(`${name}: ${type} at ${location}`));
      const listenFor: ListenFor<ChildProcessEvents> = {
        spawned: (listener) => child.on('spawn', listener),
        message: (listener) => child.on('message', listener),
        exit: (listener) => child.on('exit', listener),
      };
      return {
        processId: () => child.pid ?? null,
        on: (event, listener) => void listenFor[event](listener),
        // oxlint-disable-next-line unicorn/require-post-message-target-origin -- it is no window
        post: (message) => child.postMessage(message),
        end: () => void child.kill(),
      };
    },
    showATray({ png, scale, isATemplate }) {
      // On a Mac the first use of notifications asks the person for permission, and what is sent
      // before the answer is dropped. So they are used here, before the first one is needed: it
      // says that closing the window has not ended the broadcast.
      Notification.isSupported();
      const image = nativeImage.createFromBuffer(Buffer.from(png), { scaleFactor: scale });
      image.setTemplateImage(isATemplate);
      const tray = new Tray(image);
      return {
        onClick: (listener) => void tray.on('click', () => listener()),
        setToolTip: (text) => tray.setToolTip(text),
        setMenu: (items) =>
          tray.setContextMenu(
            Menu.buildFromTemplate(items.map(({ label, press }) => ({ label, click: press }))),
          ),
        remove: () => tray.destroy(),
      };
    },
    notify(title, body) {
      if (Notification.isSupported()) new Notification({ title, body }).show();
    },
    openInTheBrowser: (address) => shell.openExternal(address),
    accessibility: () => ({
      isOn: app.accessibilitySupportEnabled,
      features: app.getAccessibilitySupportFeatures(),
    }),
    resolveProxy: (address) => session.defaultSession.resolveProxy(address),
    fetch: (address, request) =>
      net.fetch(address, { ...request, credentials: 'omit', cache: 'no-store' }),
    updates: {
      program: app.getPath('exe'),
      isAMacAppStoreBuild: process.mas,
      isInAnApplicationsFolder: () => app.isInApplicationsFolder(),
      bundleUpdater: {
        name: 'Squirrel.Mac',
        listen({ downloaded = () => {}, noUpdate = () => {}, failed = () => {} }) {
          autoUpdater.on('update-downloaded', downloaded);
          autoUpdater.on('update-not-available', noUpdate);
          autoUpdater.on('error', failed);
          return () => {
            autoUpdater.off('update-downloaded', downloaded);
            autoUpdater.off('update-not-available', noUpdate);
            autoUpdater.off('error', failed);
          };
        },
        check(feed) {
          autoUpdater.setFeedURL({ url: feed });
          autoUpdater.checkForUpdates();
        },
      },
      removeFolder(folder) {
        // Electron's usual `fs` takes an application's packed archive for a folder.
        const fileSystem = createRequire(import.meta.url)('original-fs') as typeof fs;
        return fileSystem.promises.rm(folder, { recursive: true, force: true });
      },
    },
  };
}

type ListenFor<Events extends Record<string, unknown[]>> = {
  readonly [Event in keyof Events]: (listener: (...details: Events[Event]) => void) => unknown;
};

function messageBoxOf({ message, detail, buttons, defaultButton }: QuestionBox): MessageBoxOptions {
  return {
    type: 'question',
    title: 'Ondraval',
    message,
    detail,
    buttons: [...buttons],
    defaultId: defaultButton,
    cancelId: defaultButton,
    // Windows would otherwise make large command links of some of the buttons.
    noLink: true,
  };
}
