/**
 * A Chromium of the application's own, driven over its DevTools protocol. The line to it is a pipe,
 * and the browser ends when that closes: it never outlives this process, however that ended.
 */
import { spawn } from 'node:child_process';
import { EventEmitter } from 'node:events';
import { existsSync, mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Readable, Writable } from 'node:stream';
import type { CDPSession } from 'playwright-core';

export type DevToolsSession = Pick<CDPSession, 'send' | 'on'>;

/**
 * DevTools messages for whoever drives the pages. A port would carry the same, but everybody who
 * works on the computer could reach it.
 */
export type DevToolsLine = { readonly send: (message: object) => void };

export type Browser = DevToolsSession & {
  readonly processId: number | null;
  readonly attachTo: (targetId: string) => Promise<DevToolsSession>;
  /**
   * Opens an empty window, without tabs and an address bar if it can be seen. Gives its page's id.
   */
  readonly openAWindow: (size: { width: number; height: number }) => Promise<string>;
  /**
   * Opens a line to the browser for whoever drives the pages as a person would. It ends the one
   * before it.
   */
  readonly openALine: (hear: (message: object) => void) => Promise<DevToolsLine>;
  readonly end: () => void;
  readonly ended: Promise<void>;
};

type Message = {
  id?: number;
  result?: unknown;
  error?: { message: string };
  method?: string;
  params?: unknown;
  sessionId?: string;
};

const CHROMIUM = 'chromium';
/**
 * The address with which an application's window opens. Chromium takes only one that a page could
 * lead to.
 */
const EMPTY_PAGE = 'data:text/html,';
const WROTE_AT_MOST_CHARACTERS = 10_000;

/** `folder` is for what pages store. */
export async function startABrowser(
  folder: string,
  browserArguments: readonly string[],
): Promise<Browser> {
  keepNoPasswords(folder);
  const child = spawn(CHROMIUM, [...argumentsFor(folder), ...browserArguments], {
    stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'],
    // In a group of its own, the browser isn't ended by a terminal's Ctrl-C, which this process
    // answers.
    detached: true,
  });
  const [, , errors, toIt, fromIt] = child.stdio as [null, null, Readable, Writable, Readable];
  const started = Promise.withResolvers<unknown>();
  const ended = new Promise<void>((resolve) => {
    child.once('error', (error) => {
      started.reject(new Error(`Chromium could not be started: ${error.message}`));
      resolve();
    });
    child.once('exit', () => {
      started.reject(new Error(`Chromium ended as it started: ${wrote}`));
      resolve();
    });
  });
  let wrote = '';
  errors.setEncoding('utf8').on('data', (text: string) => {
    wrote = (wrote + text).slice(-WROTE_AT_MOST_CHARACTERS);
  });
  // When the browser has gone, its exit says so.
  toIt.on('error', () => {});
  fromIt.on('error', () => {});

  const sessions = new Map<string | undefined, EventEmitter>();
  const waiting = new Map<number, PromiseWithResolvers<unknown>>();
  let lastId = 0;
  let line: { sessionId: string; hear: (message: object) => void } | null = null;

  /** A request to a browser that has ended is never answered. */
  function sessionOf(sessionId?: string): DevToolsSession {
    const events = new EventEmitter();
    sessions.set(sessionId, events);
    return {
      on: events.on.bind(events),
      send(method: string, params: unknown = {}) {
        lastId += 1;
        const answer = Promise.withResolvers<unknown>();
        waiting.set(lastId, answer);
        post({ id: lastId, method, params, sessionId });
        return answer.promise;
      },
    } as unknown as DevToolsSession;
  }

  function post(message: object): void {
    toIt.write(`${JSON.stringify(message)}\0`);
  }

  function hear(message: Message): void {
    const { id, result, error, method, params, sessionId } = message;
    if (!sessions.has(sessionId)) {
      line?.hear(sessionId === line.sessionId ? { ...message, sessionId: undefined } : message);
      return;
    }
    if (id === undefined) {
      if (method !== undefined) sessions.get(sessionId)?.emit(method, params);
      return;
    }
    const answer = waiting.get(id);
    waiting.delete(id);
    if (error) answer?.reject(new Error(error.message));
    else answer?.resolve(result);
  }

  let begun = '';
  fromIt.setEncoding('utf8').on('data', (text: string) => {
    const messages = (begun + text).split('\0');
    begun = messages.pop() ?? '';
    for (const message of messages) hear(JSON.parse(message) as Message);
  });

  const whole = sessionOf();
  const isHeadless = browserArguments.includes('--headless');

  /**
   * Such a window can only be asked for on a command line: a second start hands it to the browser
   * that runs.
   */
  async function openAnApplicationsWindow(): Promise<string> {
    const opened = new Promise<string>((resolve) => {
      whole.on('Target.targetCreated', ({ targetInfo: { type, url, targetId } }) => {
        if (type === 'page' && url === EMPTY_PAGE) resolve(targetId);
      });
    });
    await whole.send('Target.setDiscoverTargets', { discover: true });
    const asking = [`--user-data-dir=${folder}`, `--app=${EMPTY_PAGE}`, ...withoutTheSandbox()];
    spawn(CHROMIUM, asking, { stdio: 'ignore' }).on('error', () => {});
    const targetId = await opened;
    await whole.send('Target.setDiscoverTargets', { discover: false });
    return targetId;
  }

  whole.send('Browser.getVersion').then(started.resolve, started.reject);
  await started.promise;
  return {
    ...whole,
    processId: child.pid ?? null,
    async attachTo(targetId) {
      const { sessionId } = await whole.send('Target.attachToTarget', { targetId, flatten: true });
      return sessionOf(sessionId);
    },
    async openAWindow(size) {
      if (!isHeadless) return openAnApplicationsWindow();
      const url = 'about:blank';
      return (await whole.send('Target.createTarget', { url, newWindow: true, ...size })).targetId;
    },
    async openALine(hear) {
      // New pages would otherwise wait until the old line lets them begin.
      if (line) await whole.send('Target.detachFromTarget', { sessionId: line.sessionId });
      const { sessionId } = await whole.send('Target.attachToBrowserTarget');
      line = { sessionId, hear };
      return { send: (message) => post({ sessionId, ...message }) };
    },
    end: () => toIt.end(),
    ended,
  };
}

/** Chromium would otherwise offer to keep each sign-in's password, over the screens. */
function keepNoPasswords(folder: string): void {
  const preferences = join(folder, 'Default', 'Preferences');
  if (existsSync(preferences)) return;
  mkdirSync(join(folder, 'Default'), { recursive: true });
  writeFileSync(preferences, JSON.stringify({ credentials_enable_service: false }));
}

function argumentsFor(folder: string): string[] {
  return [
    '--remote-debugging-pipe',
    `--user-data-dir=${folder}`,
    '--no-startup-window',
    '--no-first-run',
    '--no-default-browser-check',
    '--disable-background-networking',
    '--disable-component-update',
    '--disable-sync',
    '--password-store=basic',
    // In Electron too, the screens may play the adjournment sound without having been clicked.
    '--autoplay-policy=no-user-gesture-required',
    // Without this, Chromium loads two pages of its own for every window.
    '--disable-features=WebUIOmniboxPopup,WebUIOmniboxAimPopup',
    ...withoutTheSandbox(),
  ];
}

/**
 * Chromium's sandbox refuses to run for root. The second argument hides the warning that the first
 * one puts in the window.
 */
function withoutTheSandbox(): string[] {
  return process.getuid?.() === 0 ? ['--no-sandbox', '--test-type'] : [];
}
