/**
 * All that the main process asks of the platform that it runs on. Two thin implementations stand
 * behind it: Electron, which officers have, and Node.js with a Chromium browser, for development and
 * tests on a computer without a display. No rule of the application is in either.
 */

export type DesktopRuntime = {
  readonly computer: ComputerFacts;
  readonly application: ApplicationLife;
  readonly pages: Pages;
  readonly dialogs: Dialogs;
  readonly power: PowerMonitor;
  readonly powerSaveBlocker: PowerSaveBlocker;
  readonly microphone: MicrophonePermission;
  readonly encryption: StringEncryption;
  readonly startAChildProcess: StartAChildProcess;
  readonly showATray: (icon: TrayImage) => Tray;
  /** Shows nothing where the system has no notifications. */
  readonly notify: (title: string, body: string) => void;
  /** Opens the address in the computer's own browser. */
  readonly openInTheBrowser: (address: string) => Promise<void>;
  readonly accessibility: () => AccessibilitySupport;
  /**
   * The web engine's answer for an address: "DIRECT", or "PROXY host:port", in pieces separated by
   * ";".
   */
  readonly resolveProxy: (address: string) => Promise<string>;
  /**
   * Asks through the web engine's own network: its proxy and certificates, no Origin, no cookies,
   * no cache.
   */
  readonly fetch: FetchThroughTheWebEngine;
  readonly updates: UpdatePlatform;
};

/** All but `resourcesFolder` can be read before the application is ready. */
export type ComputerFacts = {
  /** The system's own words: "darwin" is a Mac, "win32" is Windows. */
  readonly platform: string;
  readonly name: string;
  readonly environment: Readonly<Partial<Record<string, string>>>;
  readonly commandLine: readonly string[];
  /**
   * True for a copy that an installer or a store put on the computer. Every other run is for
   * development.
   */
  readonly isInstalled: boolean;
  readonly isAWindowsStorePackage: boolean;
  readonly version: string;
  /** This person's folder for the data of applications. */
  readonly applicationDataFolder: string;
  /** The application's own folder, with its package.json. */
  readonly applicationFolder: string;
  /** Where an installed copy keeps what isn't code. */
  readonly resourcesFolder: string;
};

export type ApplicationLife = {
  readonly name: () => string;
  /** Called before anything else reads the name or a folder. */
  readonly setName: (name: string) => void;
  readonly setDataFolder: (folder: string) => void;
  /** False when another copy with the same data folder has it. */
  readonly takeTheOneCopyLock: () => boolean;
  readonly whenReady: () => Promise<void>;
  readonly on: <Event extends keyof ApplicationEvents>(
    event: Event,
    listener: (...details: ApplicationEvents[Event]) => void,
  ) => void;
  /** Asks the application to end, which "beforeQuit" and each window's "close" can prevent. */
  readonly quit: () => void;
  /** On a Mac, takes the focus from whichever application is in front. */
  readonly comeToTheFront: () => void;
  readonly setMenu: (menu: MenuEntry[]) => void;
  readonly setWindowsAppId: (id: string) => void;
};

/** Listeners of one event run in the order in which they were added, here as everywhere below. */
export type ApplicationEvents = {
  anotherStart: [];
  beforeQuit: [Preventable];
  willQuit: [];
  /** On a Mac: the Dock's icon, or the application brought to the front. */
  activate: [];
  allWindowsClosed: [];
};

export type Preventable = { preventDefault(): void };

/** A role is one of the system's standard entries, with its own words and shortcut. */
export type MenuEntry =
  | { readonly role: MenuRole }
  | { readonly type: 'separator' }
  | { readonly label: string; readonly submenu: MenuEntry[] };
export type MenuRole =
  | 'appMenu'
  | 'editMenu'
  | 'windowMenu'
  | 'resetZoom'
  | 'zoomIn'
  | 'zoomOut'
  | 'togglefullscreen'
  | 'reload'
  | 'forceReload'
  | 'toggleDevTools';

export type Pages = {
  /**
   * Registers a scheme whose pages have an origin and rights as https pages do. Called before the
   * application is ready.
   */
  readonly registerScheme: (scheme: string) => void;
  readonly serve: (scheme: string, answer: (address: string) => Promise<Response>) => void;
  /** Fails when there is no such file. */
  readonly readFile: (path: string) => Promise<Response>;
  /** `address` is the asking page's, or its origin alone. */
  readonly allowPermissions: (mayHave: (permission: string, address: string) => boolean) => void;
  readonly setSpellCheckerLanguages: (languages: string[]) => void;
  readonly answer: AnswerRequests;
  readonly openWindow: (settings: WindowSettings) => AppWindow;
};

/**
 * Answers the requests over a channel. The one that the main process hands on refuses every page
 * but the application's own. The arguments are as the page gave them, so each has to be read; what
 * the answer throws ("Refused: …" for those that can't be) is thrown again in the page with the
 * same text.
 */
export type AnswerRequests = (
  channel: string,
  answer: (sender: RequestSender, ...given: unknown[]) => unknown,
) => void;

/** The page, or the frame in it, that a request came from. */
export type RequestSender = {
  /** Null when the frame has gone. */
  readonly address: string | null;
  readonly push: (channel: string, value: unknown) => void;
};

export type WindowSettings = {
  readonly size: Size;
  readonly smallestSize: Size;
  readonly title: string;
  readonly background: string;
  /** One more argument of the page's process, which the bridge's script reads. */
  readonly bridgeArgument: string;
};
export type Size = { readonly width: number; readonly height: number };

/**
 * A window opens hidden. Its page is sandboxed, and reaches nothing of the computer but the bridge.
 */
export type AppWindow = {
  readonly on: <Event extends keyof WindowEvents>(
    event: Event,
    listener: (...details: WindowEvents[Event]) => void,
  ) => void;
  /** A failure to load shows in the window itself. */
  readonly load: (address: string) => void;
  readonly reload: () => void;
  readonly push: (channel: string, value: unknown) => void;
  readonly isDestroyed: () => boolean;
  readonly isVisible: () => boolean;
  readonly isMinimised: () => boolean;
  readonly isLoading: () => boolean;
  readonly hasCrashed: () => boolean;
  readonly show: () => void;
  readonly showWithoutFocus: () => void;
  readonly hide: () => void;
  readonly focus: () => void;
  readonly restore: () => void;
  /**
   * Closes the window at once, without a "close" event and without asking its page about unsaved
   * changes.
   */
  readonly destroy: () => void;
  /** Keeps the window above those of every other application. */
  readonly keepOnTop: (isOnTop: boolean) => void;
};

export type WindowEvents = {
  /** The window's first page can be shown. */
  readyToShow: [];
  close: [Preventable];
  /**
   * The page would lose what somebody has changed there. The window stays open, unless this event
   * is prevented.
   */
  unsavedWork: [Preventable];
  closed: [];
  /** Windows asks whether the session may end, for these reasons. */
  'query-session-end': [reasons: string[]];
  'session-end': [];
  willNavigate: [Preventable, address: string];
  navigated: [address: string];
  newWindowAsked: [address: string];
  bridgeFailed: [Error];
  pageGone: [PageGone];
};
export type PageGone = { readonly isCleanExit: boolean; readonly reason: string };

export type Dialogs = {
  /**
   * Gives the place of the button that was pressed. The question stands over the window, when there
   * is one.
   */
  readonly ask: (question: QuestionBox, over: AppWindow | null) => Promise<number>;
  /** Null when none was chosen. */
  readonly chooseAFile: (filter: FileFilter, over: AppWindow | null) => Promise<string | null>;
  /** Works also before the application is ready. Done once the error is closed. */
  readonly showAnError: (title: string, message: string) => Promise<void>;
};
export type QuestionBox = {
  readonly message: string;
  readonly detail: string;
  readonly buttons: readonly string[];
  /** The place of the button that Enter presses, and that closing the box stands for. */
  readonly defaultButton: number;
};
export type FileFilter = { readonly name: string; readonly extensions: readonly string[] };

export type PowerMonitor = {
  readonly on: <Event extends keyof PowerMonitorEvents>(
    event: Event,
    listener: (...details: PowerMonitorEvents[Event]) => void,
  ) => void;
  readonly isOnBattery: () => boolean;
  /** The system's own word; on a Mac only. */
  readonly thermalState: () => string;
};
export type PowerMonitorEvents = {
  suspend: [];
  resume: [];
  /** On a Mac only: a shut down, a restart or a log out. */
  shutdown: [];
  onMains: [];
  onBattery: [];
  thermalState: [state: unknown];
  speedLimit: [percent: unknown];
};

export type KeepAwake = 'prevent-display-sleep' | 'prevent-app-suspension';
/** A request that keeps the display on keeps the computer awake too. */
export type PowerSaveBlocker = {
  readonly start: (kind: KeepAwake) => number;
  readonly stop: (request: number) => void;
};

export type MicrophonePermission = {
  /** A Mac asks the person once, and remembers the answer. */
  readonly ask: () => Promise<boolean>;
  /** The system's own word, "granted" among them. Nobody is asked. */
  readonly status: () => string;
};

/** Encrypts by the system's own means, for this person on this computer. */
export type StringEncryption = {
  readonly isAvailable: () => boolean;
  readonly encrypt: (text: string) => Uint8Array;
  /** Fails for what was not encrypted here. */
  readonly decrypt: (bytes: Uint8Array) => string;
};

/**
 * Starts a Node.js program with a line for messages to it. The program shares this process's
 * environment and output, and ends with it. Starting it may throw.
 */
export type StartAChildProcess = (
  file: string,
  processArguments: readonly string[],
  /** The program's name in the system's list of processes. */
  name: string,
) => ChildProcess;

export type ChildProcess = {
  /** Null until it has been spawned. */
  readonly processId: () => number | null;
  readonly on: <Event extends keyof ChildProcessEvents>(
    event: Event,
    listener: (...details: ChildProcessEvents[Event]) => void,
  ) => void;
  /** May throw. */
  readonly post: (message: unknown) => void;
  /** Asks the process to end, which it may not do. */
  readonly end: () => void;
};
export type ChildProcessEvents = {
  spawned: [];
  message: [unknown];
  /** May never come for a process that could not be started. */
  exit: [code: number | null];
};

export type TrayImage = {
  readonly png: Uint8Array;
  /** Pixels to a point. */
  readonly scale: number;
  /** True for an image that a Mac colours to suit its menu bar. */
  readonly isATemplate: boolean;
};
export type Tray = {
  readonly onClick: (listener: () => void) => void;
  readonly setToolTip: (text: string) => void;
  readonly setMenu: (items: readonly TrayMenuItem[]) => void;
  readonly remove: () => void;
};
export type TrayMenuItem = { readonly label: string; readonly press: () => void };

export type AccessibilitySupport = { readonly isOn: boolean; readonly features: readonly string[] };

export type FetchThroughTheWebEngine = (
  address: string,
  request: {
    readonly method?: 'GET' | 'POST';
    readonly headers?: Readonly<Record<string, string>>;
    readonly body?: string;
    readonly signal?: AbortSignal;
    /**
     * A redirect is an error: whoever asks has checked this address, and not the one that it leads
     * to.
     */
    readonly redirect: 'error';
  },
) => Promise<Response>;

/** What only updates of the application need. */
export type UpdatePlatform = {
  /** The running program's file, in full. */
  readonly program: string;
  readonly isAMacAppStoreBuild: boolean;
  /** On a Mac: false for a copy opened from its disk image, or moved aside by the system. */
  readonly isInAnApplicationsFolder: () => boolean;
  readonly bundleUpdater: BundleUpdater;
  /**
   * Removes a folder with all that is in it, also an application's packed archive, which Electron
   * takes for a folder.
   */
  readonly removeFolder: (folder: string) => Promise<void>;
};

/** A Mac's own updater. It installs what it has taken when the application quits. */
export type BundleUpdater = {
  /** The updater's name, for the log. */
  readonly name: string;
  /**
   * Gives a function that stops the listening. An error that nobody listens for ends the
   * application.
   */
  readonly listen: (outcomes: BundleUpdaterOutcomes) => () => void;
  /** Looks at the feed, and downloads at once what it finds there. */
  readonly check: (feed: string) => void;
};
export type BundleUpdaterOutcomes = {
  readonly downloaded?: () => void;
  readonly noUpdate?: () => void;
  readonly failed?: (error: Error) => void;
};
