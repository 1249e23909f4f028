import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { playwrightOverALine } from '../../../../testing/application/playwrightOverALine.ts';
import { temporaryFolder } from '../../../../testing/temporaryFolder.ts';
import { until } from '../../../../testing/until.ts';
import type { AppWindow, RequestSender } from '../desktopRuntime.ts';
import { createChromiumRuntime } from './chromiumRuntime.ts';

const BRIDGE = `
  const { contextBridge, ipcRenderer } = require('electron');
  contextBridge.exposeInMainWorld('bridge', {
    commandLine: process.argv,
    ask: (...given) => ipcRenderer.invoke('ask', ...given),
    next: () => new Promise((resolve) => ipcRenderer.on('told', (_event, value) => resolve(value))),
  });
`;
const PAGE = `<!doctype html><title>A page</title>
  <script>document.title = 'An inline script ran'</script>
  <a id="inside" href="https://elsewhere.invalid/">in this window</a>
  <a id="another" href="https://elsewhere.invalid/new" target="_blank">in another</a>`;
const CHILD = `process.on('message', (message) => process.send({ heard: message }))`;

async function startRuntime() {
  const folder = temporaryFolder();
  writeFileSync(join(folder, 'bridge.cjs'), BRIDGE);
  writeFileSync(join(folder, 'page.html'), PAGE);
  writeFileSync(join(folder, 'child.cjs'), CHILD);
  const ended = Promise.withResolvers<void>();
  const runtime = createChromiumRuntime({
    platform: 'linux',
    applicationFolder: folder,
    browserArguments: ['--headless'],
    bridgeScriptFile: join(folder, 'bridge.cjs'),
    version: '1.0.0',
    isAttended: false,
    changed() {},
    exit: ended.resolve,
  });
  onTestFinished(async () => {
    runtime.application.quit();
    await ended.promise;
  });
  runtime.application.setDataFolder(folder);
  runtime.pages.registerScheme('app');
  await runtime.application.whenReady();
  return { folder, runtime, ended: ended.promise };
}

async function pageOf(
  window: AppWindow,
  { runtime, ended }: Awaited<ReturnType<typeof startRuntime>>,
) {
  await until('the page', () => !window.isLoading());
  const connection = await playwrightOverALine(runtime.openALine, ended);
  const page = connection.contexts()[0]?.pages()[0];
  if (!page) throw new Error('There is no page');
  await page.waitForLoadState();
  return page;
}

test('a window shows pages of its own scheme, with a bridge and nowhere else to go', async () => {
  const started = await startRuntime();
  const { folder, runtime } = started;
  const { pages } = runtime;
  pages.serve('app', async () => {
    const read = await pages.readFile(join(folder, 'page.html'));
    const headers = {
      'Content-Type': 'text/html',
      'Content-Security-Policy': "default-src 'none'",
    };
    return new Response(read.body, { headers });
  });
  const asked: [RequestSender, unknown[]][] = [];
  pages.answer('ask', (sender, ...given) => {
    asked.push([sender, given]);
    return { answer: given.length };
  });
  const window = pages.openWindow({
    size: { width: 900, height: 700 },
    smallestSize: { width: 360, height: 480 },
    title: 'A window',
    background: '#fff',
    bridgeArgument: '--facts=1',
  });
  const events: unknown[] = [];
  window.on('willNavigate', (event, address) => {
    events.push(address);
    if (!address.startsWith('app:')) event.preventDefault();
  });
  window.on('newWindowAsked', (address) => void events.push(['new', address]));
  const isReady = new Promise<void>((resolve) => window.on('readyToShow', resolve));
  window.load('app://host/page.html');
  await isReady;
  const page = await pageOf(window, started);

  expect(await page.title()).toBe('A page');
  expect(await page.evaluate('[isSecureContext, innerWidth, innerHeight]')).toEqual([
    true,
    900,
    700,
  ]);
  expect(await page.evaluate('bridge.commandLine')).toEqual(['--facts=1']);
  expect(await page.evaluate('bridge.ask({ a: [1, null] }, "two")')).toEqual({ answer: 2 });
  expect(asked[0]?.[0].address).toMatch(/^app:\/\/host\b/);
  expect(asked[0]?.[1]).toEqual([{ a: [1, null] }, 'two']);
  const told = page.evaluate('bridge.next()');
  await page.evaluate('bridge.ask()');
  window.push('told', 'something');
  expect(await told).toBe('something');

  await page.click('#inside');
  await page.click('#another');
  await until('both links', () => events.length === 3);
  expect(events).toEqual([
    'app://host/page.html',
    'https://elsewhere.invalid/',
    ['new', 'https://elsewhere.invalid/new'],
  ]);
  expect(page.url()).toMatch(/page\.html$/);

  let mayClose = false;
  window.on('close', (event) => {
    if (!mayClose) event.preventDefault();
  });
  runtime.act({ do: 'quit' });
  expect(window.isDestroyed()).toBe(false);
  mayClose = true;
});

test('a child process is heard, and its end is told', async () => {
  const { folder, runtime } = await startRuntime();
  const child = runtime.startAChildProcess(join(folder, 'child.cjs'), [], 'A child');
  const heard = new Promise((resolve) => child.on('message', resolve));
  const ended = new Promise((resolve) => child.on('exit', resolve));
  child.post({ a: new Uint8Array([1]) });
  expect(await heard).toEqual({ heard: { a: new Uint8Array([1]) } });
  child.end();
  expect(await ended).toBeNull();
  expect(() => child.post('too late')).toThrow('its line is closed');
});
