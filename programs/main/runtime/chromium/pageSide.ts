/**
 * What runs in each of the window's pages before its own scripts: the bridge's script as Electron runs
 * it, with the little of Electron that it calls.
 */

export type FromThePage =
  | { kind: 'request'; id: number; channel: string; given: unknown[] }
  | { kind: 'newWindow'; address: string }
  | { kind: 'bridgeFailed'; message: string };

/**
 * An answer carries the id of its request and settles that one alone. A push has no id and goes to
 * the listeners of its channel.
 */
export type ToThePage =
  | { kind: 'answer'; id: number; value: unknown }
  | { kind: 'push'; channel: string; value: unknown };

export const BINDING = 'toTheMainProcess';
const HEARING = 'fromTheMainProcess';

/**
 * The bridge's script becomes the body of a function, whose parameters are the names that it
 * expects to find. The line break before the closing brace keeps a final line comment in the
 * script from swallowing it.
 */
export function pageScript(bridgeScript: string, bridgeArgument: string): string {
  return `(${runTheBridge.toString()})(
    globalThis,
    (require, process, module, exports) => { ${bridgeScript}\n },
    ${JSON.stringify([BINDING, HEARING, bridgeArgument])},
  )`;
}

/** The script that hands the page a message, when it is evaluated there. */
export function hearing(message: ToThePage): string {
  // Does nothing where the name isn't defined, as in a frame inside the page.
  return `globalThis.${HEARING}?.(${JSON.stringify(message)})`;
}

type Page = Record<string, unknown> & {
  top: unknown;
  location: { href: string };
  open: unknown;
  addEventListener(
    event: 'click',
    listener: (event: {
      defaultPrevented: boolean;
      preventDefault(): void;
      target: { closest?(selector: string): { href: string } | null };
    }) => void,
  ): void;
};
type Bridge = (
  require: () => unknown,
  process: { argv: string[] },
  module: object,
  exports: object,
) => void;

/** This function goes to the page as text, so it uses nothing from outside itself. */
function runTheBridge(
  page: Page,
  bridge: Bridge,
  [binding, hearing, bridgeArgument]: [string, string, string],
): void {
  // The page's own scripts run later and find the binding gone; only this closure still holds it.
  // It is deleted before the check for the top page, so frames lose it too.
  const toTheMainProcess = page[binding] as (text: string) => void;
  delete page[binding];
  if (page !== page.top) return;
  const tell = (message: FromThePage) => toTheMainProcess(JSON.stringify(message));
  const waiting = new Map<number, (value: unknown) => void>();
  const listeners: { channel: string; listener: (event: object, value: unknown) => void }[] = [];
  let lastId = 0;

  // Defined without further flags, the property can't be overwritten or deleted by the page, and
  // doesn't show when its names are listed.
  Object.defineProperty(page, hearing, {
    value(message: ToThePage) {
      if (message.kind === 'answer') {
        waiting.get(message.id)?.(message.value);
        waiting.delete(message.id);
        return;
      }
      const { channel, value } = message;
      // The filter makes a new list, so a listener that removes itself while it is called doesn't
      // make the loop skip the next.
      for (const one of listeners.filter((one) => one.channel === channel)) one.listener({}, value);
    },
  });

  const electron = {
    contextBridge: {
      exposeInMainWorld: (name: string, value: unknown) =>
        void Object.defineProperty(page, name, { value, enumerable: true }),
    },
    ipcRenderer: {
      invoke: (channel: string, ...given: unknown[]) =>
        new Promise((resolve) => {
          lastId += 1;
          waiting.set(lastId, resolve);
          tell({ kind: 'request', id: lastId, channel, given });
        }),
      on: (channel: string, listener: (event: object, value: unknown) => void) =>
        void listeners.push({ channel, listener }),
      removeListener(channel: string, listener: unknown) {
        const place = listeners.findIndex(
          (one) => one.channel === channel && one.listener === listener,
        );
        if (place >= 0) listeners.splice(place, 1);
      },
    },
  };
  try {
    bridge(() => electron, { argv: [bridgeArgument] }, { exports: {} }, {});
  } catch (error) {
    // The error is told and not thrown on, so the handling of new windows below is set up even
    // then.
    tell({ kind: 'bridgeFailed', message: String(error) });
  }

  // A page never gets a second window: the main process is told of the address, and decides.
  const askForAWindow = (address: string) =>
    tell({ kind: 'newWindow', address: new URL(address, page.location.href).href });
  // A relative address is resolved against the page's own: "b.html", opened from "/a/c.html", is
  // told as "/a/b.html" with the page's origin before it. The caller gets null, as from a browser
  // that blocks the window.
  page.open = (address: unknown) => {
    askForAWindow(String(address));
    return null;
  };
  // Clicks bubble up to here after the handlers on the page's elements, so a link that one of
  // these has already dealt with is left alone.
  page.addEventListener('click', (event) => {
    const link = event.target.closest?.('a[href][target=_blank]');
    if (!link || event.defaultPrevented) return;
    event.preventDefault();
    askForAWindow(link.href);
  });
}
