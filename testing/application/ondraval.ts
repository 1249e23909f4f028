/**
 * Starts the whole application as it was last built (`npm run build`), with its window in a
 * headless browser, and plays the computer around it:
 *
 *     const ondraval = await startOndraval({ vorbelsUrl: council.vorbels.address });
 *     const page = await ondraval.page();                  // a Playwright page, at 1200 by 760
 *     await page.getByRole('button', { name: 'Go live' }).click();
 *     ondraval.act({ do: 'quit' });                        // or sleep, wake, closeTheWindow, …
 *     await ondraval.shows('a question', ({ questions }) => questions.length === 1);
 *     ondraval.act({ press: 'Do not quit' });              // of any question, or the tray's menu
 *     await ondraval.end();                                // a test: onTestFinished(ondraval.end)
 *
 * A question, an error and a file dialog stay open until they are answered. Whatever the application
 * opens in the computer's own browser is among `pagesInTheBrowser()`.
 */
import { fork } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Browser, Page } from 'playwright-core';
import type { OndravalDesktop } from '../../protocol/bridge.ts';
import type {
  ChromiumRuntime,
  SeenFromOutside,
} from '../../programs/main/runtime/chromium/chromiumRuntime.ts';
import type { FromTheParent } from '../../programs/main/runtime/chromium/main.ts';
import { until } from '../until.ts';
import { playwrightOverALine } from './playwrightOverALine.ts';

const BUILT = join(import.meta.dirname, '..', '..', 'out');

/** The window's addresses: the screens', and that of the page which says that they have stopped. */
const WINDOWS_ADDRESSES = /^(https:\/\/ondraval\.app\.invalid\/|data:)/;

export type OndravalSettings = {
  readonly vorbelsUrl: string;
  /** Left out, a new folder is made, and removed at the end. */
  readonly dataFolder?: string;
  /** The folder of another build. */
  readonly programsFolder?: string;
  /** What the main process takes the computer for: "darwin" or "win32". */
  readonly system?: string;
  readonly environment?: Readonly<Record<string, string>>;
  readonly browserArguments?: readonly string[];
};

export type Ondraval = {
  /** The window's page, also after it crashed and was loaded again. */
  page(): Promise<Page>;
  /** Calls the bridge as the screens do. The function is sent as text: it sees only its arguments. */
  ask<Answer, Given = null>(
    call: (desktop: OndravalDesktop, given: Given) => Answer | Promise<Answer>,
    given?: Given,
  ): Promise<Answer>;
  /** The pages that the application opened in the computer's own browser. */
  pagesInTheBrowser(): Promise<Page[]>;
  seen(): SeenFromOutside;
  /** Waits until what the computer shows passes `isSo`. `what` names it if that never happens. */
  shows(what: string, isSo: (seen: SeenFromOutside) => boolean): Promise<void>;
  readonly act: ChromiumRuntime['act'];
  /** Waits until the application's processes have written this text, this often. */
  says(text: string, times?: number): Promise<void>;
  /** Everything that all its processes wrote. */
  output(): string;
  /** Stops reading the processes' output, as a terminal does that is closed. */
  stopReading(): void;
  readonly processId: number;
  /** The application's exit code, once it has ended by itself. */
  readonly ended: Promise<number | null>;
  readonly dataFolder: string;
  /** Ends the application at once, with all the processes that it started. */
  readonly end: () => Promise<void>;
};

/** Starts the application, and is done once the window shows. */
export async function startOndraval(settings: OndravalSettings): Promise<Ondraval> {
  const ondraval = launchOndraval(settings);
  await Promise.race([
    ondraval.shows('the window', ({ window }) => window?.isVisible === true),
    ondraval.ended.then(() => {
      throw new Error(`Ondraval ended as it started:\n${ondraval.output()}`);
    }),
  ]);
  return ondraval;
}

/** Starts the application without waiting for anything. */
export function launchOndraval(settings: OndravalSettings): Ondraval {
  const { programsFolder = BUILT, system, browserArguments = [] } = settings;
  const dataFolder = settings.dataFolder ?? mkdtempSync(join(tmpdir(), 'ondraval-data-'));
  const child = fork(
    join(programsFolder, 'mainOverChromium.js'),
    [
      '--headless',
      ...browserArguments,
      `--data-folder=${dataFolder}`,
      ...(system === undefined ? [] : [`--system=${system}`]),
    ],
    {
      stdio: ['ignore', 'pipe', 'pipe', 'ipc'],
      // In a group of its own, so that Ctrl-C in a terminal reaches only the program that started
      // this.
      detached: true,
      env: {
        ...process.env,
        ONDRAVAL_INPUT: 'testTone',
        ...settings.environment,
        ONDRAVAL_VORBELS_URL: settings.vorbelsUrl,
      },
    },
  );
  const ended = once(child, 'exit').then(([code]) => code as number | null);
  let output = '';
  let seen: SeenFromOutside | null = null;
  let connection: Promise<Browser> | null = null;
  for (const stream of [child.stdout, child.stderr]) {
    stream?.setEncoding('utf8').on('data', (text: string) => void (output += text));
  }
  let hearTheBrowser: ((message: object) => void) | null = null;
  child.on('message', (message: SeenFromOutside | { devTools: object }) => {
    if ('devTools' in message) hearTheBrowser?.(message.devTools);
    else seen = message;
  });

  function seenNow(): SeenFromOutside {
    if (!seen) throw new Error(`Ondraval has shown nothing yet:\n${output}`);
    return seen;
  }

  const openALine: ChromiumRuntime['openALine'] = async (hear) => {
    hearTheBrowser = hear;
    tell({ devTools: null });
    return { send: (devTools) => tell({ devTools }) };
  };

  /** Playwright goes on asking for a while when it has gone. */
  function tell(message: FromTheParent): void {
    if (child.connected) child.send(message);
  }

  async function pages(): Promise<Page[]> {
    connection ??= playwrightOverALine(openALine, ended);
    return (await connection).contexts().flatMap((context) => context.pages());
  }

  async function page(): Promise<Page> {
    let found: Page | undefined;
    await until('the window to have a page', async () => {
      found = (await pages()).find((one) => WINDOWS_ADDRESSES.test(one.url()));
      // A connection that has seen the page crash never finds it again, so a new one is made.
      if (!found) connection = null;
      return found !== undefined;
    });
    found?.once('crash', () => void (connection = null));
    // Without a listener, Playwright would answer the dialogs itself.
    found?.on('dialog', () => {});
    return found as Page;
  }

  return {
    page,
    ask: async (call, given) =>
      (await page()).evaluate(
        `(${call.toString()})(ondravalDesktop, ${JSON.stringify(given ?? null)})`,
      ),
    pagesInTheBrowser: async () =>
      (await pages()).filter((one) => !WINDOWS_ADDRESSES.test(one.url())),
    seen: seenNow,
    shows: (what, isSo) => until(what, () => seen !== null && isSo(seen)),
    act: tell,
    says: (text, times = 1) => until(`"${text}"`, () => output.split(text).length > times),
    output: () => output,
    stopReading() {
      child.stdout?.destroy();
      child.stderr?.destroy();
    },
    processId: child.pid ?? NaN,
    ended,
    dataFolder,
    async end() {
      // The main process ends first, as it would start the others again.
      child.kill('SIGKILL');
      await ended;
      for (const { processId } of seen?.processes ?? []) endTheGroupOf(processId);
      if (settings.dataFolder === undefined) {
        await rm(dataFolder, { recursive: true, force: true, maxRetries: 10 });
      }
    },
  };
}

/** Ends a process and the programs that it started, which are in its group. */
function endTheGroupOf(processId: number | null): void {
  try {
    if (processId !== null) process.kill(-processId, 'SIGKILL');
  } catch {
    // All of them have ended already.
  }
}
