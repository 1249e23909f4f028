/**
 * A Chromium of its own, driven over its DevTools protocol. The line is a pipe, on whose closing the
 * browser ends: it never outlives this process, however that ended.
 */
import { spawn } from 'node:child_process';
import { EventEmitter } from 'node:events';
import { existsSync, mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Readable, Writable } from 'node:stream';
import type { CDPSession } from 'playwright-core';

export type DevToolsSession = Pick<CDPSession, 'send' | 'on'>;

/** As a port would carry it, which everybody who works on the computer could reach. */
export type DevToolsLine = { readonly send: (message: object) => void };

export type Browser = DevToolsSession & {
  readonly processId: number | null;
  readonly attachTo: (targetId: string) => Promise<DevToolsSession>;
  /** An empty one, without tabs and an address where it can be seen. Gives its page's id. */
  readonly openAWindow: (size: { width: number; height: number }) => Promise<string>;
  /** For whoever drives the pages as a person would. It ends the one before it. */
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
/** It takes none for an application's but an address that pages could lead to. */
const EMPTY_PAGE = 'data:text/html,';
const WROTE_AT_MOST_CHARACTERS = 10_000;

/** The folder is for what pages store. */
export async function startABrowser(
  folder: string,
  browserArguments: readonly string[],
): Promise<Browser> {
  withoutItsPasswords(folder);
  const child = spawn(CHROMIUM, [...argumentsFor(folder), ...browserArguments], {
    stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'],
    // A terminal's Ctrl-C is this process's to answer.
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
  // A browser that has gone is told of by its exit.
  toIt.on('error', () => {});
  fromIt.on('error', () => {});

  const sessions = new Map<string | undefined, EventEmitter>();
  const waiting = new Map<number, PromiseWithResolvers<unknown>>();
  let lastId = 0;
  let line: { sessionId: string; hear: (message: object) => void } | null = null;

  /** What is asked of a browser that has ended is never answered. */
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

  /** Only a command line can ask for one, which a second start hands to the browser that runs. */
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
      // Pages would else wait for its leave to begin.
      if (line) await whole.send('Target.detachFromTarget', { sessionId: line.sessionId });
      const { sessionId } = await whole.send('Target.attachToBrowserTarget');
      line = { sessionId, hear };
      return { send: (message) => post({ sessionId, ...message }) };
    },
    end: () => toIt.end(),
    ended,
  };
}

/** It would ask about each sign-in, over the screens. */
function withoutItsPasswords(folder: string): void {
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
    // As in Electron, where the screens may sound the adjournment without having been clicked.
    '--autoplay-policy=no-user-gesture-required',
    // Else it loads two pages of its own for every window.
    '--disable-features=WebUIOmniboxPopup,WebUIOmniboxAimPopup',
    ...withoutTheSandbox(),
  ];
}

/** Chromium's refuses to run for root. The second argument spares the window a warning of the first. */
function withoutTheSandbox(): string[] {
  return process.getuid?.() === 0 ? ['--no-sandbox', '--test-type'] : [];
}
