/** The application's window: a page of the browser, with the bridge run before its own scripts. */
import { messageOf } from '../../../shared/errors.ts';
import type { AppWindow, RequestSender, WindowEvents, WindowSettings } from '../desktopRuntime.ts';
import type { Addresses } from './addresses.ts';
import type { Browser, DevToolsSession } from './browser.ts';
import { createListeners, isPrevented, type Listeners } from './listeners.ts';
import { BINDING, hearing, pageScript, type FromThePage, type ToThePage } from './pageSide.ts';

export type AppWindowParts = {
  readonly browser: Browser;
  readonly addresses: Addresses;
  readonly settings: WindowSettings;
  readonly bridgeScript: string;
  readonly answerPage: (address: string) => Promise<Response>;
  readonly answerRequest: (
    sender: RequestSender,
    channel: string,
    given: unknown[],
  ) => Promise<unknown>;
  /** What the browser lets the page at the address do. */
  readonly permissionsOf: (address: string) => string[];
  /** Called when something of the window changes that can be seen from outside. */
  readonly changed: () => void;
};

/** The window, and what a person can see of it and do to it. */
export type WindowAtHand = {
  readonly window: AppWindow;
  readonly looks: () => WindowLooks;
  readonly tell: Listeners<WindowEvents>['tell'];
  /** Closes the window as a person would. False when the window stays open. */
  readonly close: () => Promise<boolean>;
};

export type WindowLooks = {
  readonly isVisible: boolean;
  readonly isMinimised: boolean;
  readonly isOnTop: boolean;
};

export function openAWindow(parts: AppWindowParts): WindowAtHand {
  const { browser, addresses, settings } = parts;
  const { on, tell } = createListeners<WindowEvents>();
  const page = makeThePage();
  let looks: WindowLooks = { isVisible: false, isMinimised: false, isOnTop: false };
  let isDestroyed = false;
  let isLoading = false;
  let hasCrashed = false;
  let isReady = false;
  let closing = Promise.withResolvers<boolean>();

  /**
   * Does the work on the page, after all work asked before. Nothing is done once the page has gone.
   */
  function ask(work: (session: DevToolsSession, targetId: string) => Promise<unknown>): void {
    page
      .then(({ session, targetId }) => (isDestroyed ? null : work(session, targetId)))
      .catch((error: unknown) => console.error(`The window's page: ${messageOf(error)}`));
  }

  function look(changed: Partial<WindowLooks>): void {
    looks = { ...looks, ...changed };
    parts.changed();
  }

  function takeTheClosing(): void {
    if (isDestroyed) return;
    isDestroyed = true;
    look({ isVisible: false });
    tell('closed');
    closing.resolve(true);
  }

  /**
   * Answers the browser's question whether to leave a page with unsaved changes. Nothing else can
   * keep the page.
   */
  function answerWhetherToLeave(session: DevToolsSession): void {
    const mayLeave = isPrevented((event) => tell('unsavedWork', event));
    session.send('Page.handleJavaScriptDialog', { accept: mayLeave }).catch(() => {});
    if (mayLeave) return;
    closing.resolve(false);
    closing = Promise.withResolvers();
  }

  async function makeThePage(): Promise<{ session: DevToolsSession; targetId: string }> {
    const targetId = await browser.openAWindow(settings.size);
    const session = await browser.attachTo(targetId);
    follow(session, targetId);
    const { windowId } = await browser.send('Browser.getWindowForTarget', { targetId });
    await Promise.all([
      browser.send('Browser.setContentsSize', { windowId, ...settings.size }),
      session.send('Page.enable'),
      session.send('Runtime.enable'),
      session.send('Runtime.addBinding', { name: BINDING }),
      session.send('Page.addScriptToEvaluateOnNewDocument', {
        source: pageScript(parts.bridgeScript, settings.bridgeArgument),
      }),
      session.send('Fetch.enable', {
        patterns: [
          { urlPattern: addresses.pattern },
          { urlPattern: '*', resourceType: 'Document' },
        ],
      }),
    ]);
    return { session, targetId };
  }

  function follow(session: DevToolsSession, mainFrame: string): void {
    /** The origin of each page that is loaded here, by the number of its scripts' context. */
    const origins = new Map<number, string>();
    session.on('Runtime.executionContextCreated', ({ context }) => {
      origins.set(context.id, addresses.fromTheBrowser(context.origin));
    });
    session.on('Runtime.executionContextsCleared', () => origins.clear());
    session.on('Runtime.bindingCalled', ({ name, payload, executionContextId }) => {
      if (name !== BINDING) return;
      const message = JSON.parse(payload) as FromThePage;
      if (message.kind === 'newWindow') tell('newWindowAsked', message.address);
      if (message.kind === 'bridgeFailed') tell('bridgeFailed', new Error(message.message));
      if (message.kind !== 'request') return;
      const sender: RequestSender = {
        address: origins.get(executionContextId) ?? null,
        push: (channel, value) =>
          tellThePage(session, { kind: 'push', channel, value }, executionContextId),
      };
      void parts
        .answerRequest(sender, message.channel, message.given)
        .then((value) =>
          tellThePage(session, { kind: 'answer', id: message.id, value }, executionContextId),
        );
    });
    session.on('Fetch.requestPaused', ({ requestId, request, resourceType, frameId }) => {
      const address = addresses.fromTheBrowser(request.url);
      const isTheWindowsOwn = resourceType === 'Document' && frameId === mainFrame;
      if (isTheWindowsOwn && isPrevented((event) => tell('willNavigate', event, address))) {
        session.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' }).catch(() => {});
      } else if (address === request.url) {
        session.send('Fetch.continueRequest', { requestId }).catch(() => {});
      } else {
        void answer(session, requestId, address);
      }
    });
    session.on('Page.frameNavigated', ({ frame }) => {
      if (frame.parentId === undefined) tell('navigated', addresses.fromTheBrowser(frame.url));
    });
    session.on('Page.frameStartedLoading', ({ frameId }) => {
      if (frameId === mainFrame) isLoading = true;
    });
    session.on('Page.frameStoppedLoading', ({ frameId }) => {
      if (frameId === mainFrame) isLoading = false;
    });
    session.on('Page.domContentEventFired', () => {
      if (isReady) return;
      isReady = true;
      tell('readyToShow');
    });
    session.on('Page.javascriptDialogOpening', ({ type }) => {
      if (type === 'beforeunload') answerWhetherToLeave(session);
    });
    browser.on('Target.detachedFromTarget', ({ targetId }) => {
      if (targetId === mainFrame) takeTheClosing();
    });
    session.on('Inspector.targetCrashed', () => {
      hasCrashed = true;
      tell('pageGone', { isCleanExit: false, reason: 'crashed' });
    });
    session.on('Inspector.targetReloadedAfterCrash', () => void (hasCrashed = false));
  }

  async function answer(session: DevToolsSession, requestId: string, address: string) {
    const response = await parts.answerPage(address);
    const body = Buffer.from(await response.arrayBuffer()).toString('base64');
    const responseHeaders = [...response.headers].map(([name, value]) => ({ name, value }));
    await session
      .send('Fetch.fulfillRequest', {
        requestId,
        responseCode: response.status,
        responseHeaders,
        body,
      })
      .catch(() => {});
  }

  function destroy(): void {
    page.then(({ targetId }) => browser.send('Target.closeTarget', { targetId })).catch(() => {});
    takeTheClosing();
  }

  function stand(windowState: 'normal' | 'minimized'): void {
    ask(async (_session, targetId) => {
      const { windowId } = await browser.send('Browser.getWindowForTarget', { targetId });
      await browser.send('Browser.setWindowBounds', { windowId, bounds: { windowState } });
    });
  }

  function show(): void {
    if (!looks.isVisible) stand('normal');
    look({ isVisible: true });
  }

  return {
    tell,
    looks: () => looks,
    async close() {
      if (isDestroyed) return true;
      if (isPrevented((event) => tell('close', event))) return false;
      if (hasCrashed) destroy();
      else ask((session) => session.send('Page.close'));
      return closing.promise;
    },
    window: {
      on,
      load(address) {
        const url = addresses.forTheBrowser(address);
        ask(async (session) => {
          const { origin, protocol } = new URL(url);
          if (protocol === 'https:') {
            // The browser refuses a permission that it doesn't know.
            const permissions = parts.permissionsOf(address) as never[];
            await browser.send('Browser.grantPermissions', { origin, permissions });
          }
          await session.send('Page.navigate', { url });
        });
      },
      reload: () => ask((session) => session.send('Page.reload')),
      push(channel, value) {
        page
          .then(({ session }) => tellThePage(session, { kind: 'push', channel, value }))
          .catch(() => {});
      },
      isDestroyed: () => isDestroyed,
      isVisible: () => looks.isVisible,
      isMinimised: () => looks.isMinimised,
      isLoading: () => isLoading,
      hasCrashed: () => hasCrashed,
      show,
      showWithoutFocus: show,
      hide() {
        stand('minimized');
        look({ isVisible: false });
      },
      focus: () => ask((session) => session.send('Page.bringToFront')),
      restore() {
        stand('normal');
        look({ isMinimised: false });
      },
      destroy,
      keepOnTop: (isOnTop) => look({ isOnTop }),
    },
  };
}

/** A page that is loading, or has gone, hears nothing. */
function tellThePage(session: DevToolsSession, message: ToThePage, contextId?: number): void {
  const inThatContext = contextId === undefined ? {} : { contextId };
  session
    .send('Runtime.evaluate', { expression: hearing(message), ...inThatContext })
    .catch(() => {});
}
