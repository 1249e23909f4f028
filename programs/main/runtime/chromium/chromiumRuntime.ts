/**
 * The platform as Node.js and a Chromium browser give it, for development and tests on Linux. The
 * pages are real. A test, or a person at the terminal, plays the rest of the computer.
 */
import { readFileSync } from 'node:fs';
import { readFile, rm } from 'node:fs/promises';
import { homedir, hostname } from 'node:os';
import { extname, join } from 'node:path';
import type {
  AnswerRequests,
  ApplicationEvents,
  DesktopRuntime,
  Pages,
  RequestSender,
} from '../desktopRuntime.ts';
import { addressesOf, type Addresses } from './addresses.ts';
import { openAWindow, type WindowAtHand } from './appWindow.ts';
import { startABrowser, type Browser } from './browser.ts';
import { createChildProcesses } from './childProcesses.ts';
import { createComputerAtHand, type Act, type Seen } from './computerAtHand.ts';
import { createListeners, isPrevented } from './listeners.ts';
import { takeTheOneCopyLock } from './oneCopy.ts';
import { createStringEncryption } from './stringEncryption.ts';

export type ChromiumRuntimeSettings = {
  /** The system that the main process takes the computer for, such as "darwin". */
  readonly platform: string;
  readonly applicationFolder: string;
  /** Handed to Chromium, which ignores arguments that it doesn't know. */
  readonly browserArguments: readonly string[];
  readonly bridgeScriptFile: string;
  readonly version: string;
  /** Whether a test or a person plays the computer, and can answer its questions. */
  readonly isAttended: boolean;
  readonly changed: () => void;
  /** Called once all that was started has ended. */
  readonly exit: () => void;
};

/** What a person does to the computer or to the application as a whole. */
export type Deed =
  | 'closeTheWindow'
  | 'quit'
  /** On a Mac: the Dock's icon is pressed. */
  | 'activate'
  | 'sleep'
  | 'wake'
  /** On Windows: a log off, which asks the window first. */
  | 'logOff';

export type ChromiumRuntime = DesktopRuntime & {
  readonly seen: () => SeenFromOutside;
  readonly act: (act: Act | { readonly do: Deed }) => void;
  /** Opens a DevTools line to the window's browser. */
  readonly openALine: Browser['openALine'];
};
export type SeenFromOutside = Seen & {
  /** Each process leads a group with the programs that it started. */
  readonly processes: readonly { readonly name: string; readonly processId: number | null }[];
};

/** A computer leaves its programs a moment between saying that it sleeps and sleeping. */
const ASLEEP_AFTER_MILLISECONDS = 100;

const CONTENT_TYPES: Readonly<Record<string, string>> = {
  '.html': 'text/html',
  '.js': 'text/javascript',
  '.css': 'text/css',
  '.json': 'application/json',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.ico': 'image/x-icon',
  '.woff2': 'font/woff2',
  '.mp3': 'audio/mpeg',
  '.wav': 'audio/wav',
};

/** Electron's words for what a page may ask, and the browser's. */
const PERMISSIONS = {
  'clipboard-sanitized-write': 'clipboardSanitizedWrite',
  'clipboard-read': 'clipboardReadWrite',
  geolocation: 'geolocation',
  notifications: 'notifications',
  media: 'audioCapture',
  'local-network-access': 'localNetworkAccess',
  'local-network': 'localNetwork',
  'loopback-network': 'loopbackNetwork',
};

export function createChromiumRuntime(settings: ChromiumRuntimeSettings): ChromiumRuntime {
  const { platform, changed } = settings;
  const life = createListeners<ApplicationEvents>();
  const atHand = createComputerAtHand(settings.isAttended, changed);
  const children = createChildProcesses();
  const answers = new Map<string, Parameters<AnswerRequests>[1]>();
  let name = 'Ondraval';
  let dataFolder = '';
  let addresses: Addresses | null = null;
  let answerPage: Parameters<Pages['serve']>[1] | null = null;
  let mayHave: Parameters<Pages['allowPermissions']>[0] | null = null;
  let browser: Browser | null = null;
  let browsersOwnContext: string | null = null;
  let appWindow: WindowAtHand | null = null;
  let ready: Promise<void> | null = null;
  let isQuitting = false;
  let isEnding = false;

  async function quit(): Promise<void> {
    if (isEnding || isPrevented((event) => life.tell('beforeQuit', event))) return;
    isQuitting = true;
    const hasClosed = appWindow === null || (await appWindow.close());
    isQuitting = false;
    if (!hasClosed || isEnding) return;
    isEnding = true;
    life.tell('willQuit');
    await children.end();
    browser?.end();
    await browser?.ended;
    settings.exit();
  }

  async function makeReady(): Promise<void> {
    browser = await startABrowser(join(dataFolder, 'browser'), settings.browserArguments);
    void browser.ended.then(() => {
      if (isEnding) return;
      console.error('The browser has ended, and the application with it.');
      process.exit(1);
    });
    changed();
  }

  async function answerRequest(sender: RequestSender, channel: string, given: unknown[]) {
    const answer = answers.get(channel);
    if (!answer) throw new Error(`Nothing answers ${channel}`);
    return answer(sender, ...given);
  }

  function permissionsOf(address: string): string[] {
    const asked = Object.entries(PERMISSIONS).filter(([word]) => mayHave?.(word, address));
    return asked.map(([, permission]) => permission);
  }

  const deeds: Readonly<Record<Deed, () => void>> = {
    closeTheWindow: () => void appWindow?.close(),
    quit: () => void quit(),
    activate: () => life.tell('activate'),
    sleep() {
      atHand.tellOfThePower('suspend');
      setTimeout(() => children.signal('SIGSTOP'), ASLEEP_AFTER_MILLISECONDS);
    },
    wake() {
      children.signal('SIGCONT');
      atHand.tellOfThePower('resume');
    },
    logOff() {
      appWindow?.tell('query-session-end', ['logoff']);
      appWindow?.tell('session-end');
    },
  };

  return {
    ...atHand,
    seen: () => ({
      ...atHand.seen(),
      window: appWindow?.looks() ?? null,
      processes: [
        ...children.running(),
        ...(browser ? [{ name: 'Chromium', processId: browser.processId }] : []),
      ],
    }),
    act: (act) => ('do' in act ? deeds[act.do]() : atHand.act(act)),
    async openALine(hear) {
      if (!browser) throw new Error('There is no browser yet');
      return browser.openALine(hear);
    },

    computer: {
      platform,
      name: hostname(),
      environment: process.env,
      commandLine: process.argv.slice(2),
      isInstalled: false,
      isAWindowsStorePackage: false,
      version: settings.version,
      applicationDataFolder: process.env.XDG_CONFIG_HOME ?? join(homedir(), '.config'),
      applicationFolder: settings.applicationFolder,
      resourcesFolder: settings.applicationFolder,
    },
    application: {
      name: () => name,
      setName: (given) => void (name = given),
      setDataFolder: (folder) => void (dataFolder = folder),
      takeTheOneCopyLock: () => takeTheOneCopyLock(dataFolder, () => life.tell('anotherStart')),
      whenReady: () => (ready ??= makeReady()),
      on: life.on,
      quit: () => void quit(),
      comeToTheFront() {},
      setMenu() {},
      setWindowsAppId() {},
    },
    pages: {
      registerScheme: (scheme) => void (addresses = addressesOf(scheme)),
      serve: (_scheme, answer) => void (answerPage = answer),
      async readFile(path) {
        const type = CONTENT_TYPES[extname(path).toLowerCase()] ?? 'application/octet-stream';
        return new Response(await readFile(path), { headers: { 'Content-Type': type } });
      },
      allowPermissions: (given) => void (mayHave = given),
      setSpellCheckerLanguages() {},
      answer: (channel, answer) => void answers.set(channel, answer),
      openWindow(windowSettings) {
        if (!browser || !addresses || !answerPage)
          throw new Error('The application is not ready for a window');
        const opened = openAWindow({
          browser,
          addresses,
          settings: windowSettings,
          bridgeScript: readFileSync(settings.bridgeScriptFile, 'utf8'),
          answerPage,
          answerRequest,
          permissionsOf,
          changed,
        });
        opened.window.on('closed', () => {
          if (appWindow === opened) appWindow = null;
          changed();
          if (!isQuitting) life.tell('allWindowsClosed');
        });
        appWindow = opened;
        return opened.window;
      },
    },
    encryption: createStringEncryption(
      () => join(dataFolder, 'development-key'),
      () => atHand.condition().canEncrypt,
    ),
    startAChildProcess(...given) {
      const child = children.start(...given);
      child.on('exit', changed);
      child.on('spawned', changed);
      return child;
    },
    async openInTheBrowser(address) {
      if (!browser) throw new Error('There is no browser yet');
      // The address opens apart from the window's pages, and shares nothing with them, as in the
      // computer's own browser.
      browsersOwnContext ??= (await browser.send('Target.createBrowserContext')).browserContextId;
      await browser.send('Target.createTarget', {
        url: address,
        browserContextId: browsersOwnContext,
      });
    },
    fetch: (address, request) => fetch(address, request),
    updates: {
      program: process.execPath,
      isAMacAppStoreBuild: false,
      isInAnApplicationsFolder: () => false,
      bundleUpdater: {
        name: 'the bundle updater',
        listen: () => () => {},
        check() {},
      },
      removeFolder: (folder) => rm(folder, { recursive: true, force: true }),
    },
  };
}
