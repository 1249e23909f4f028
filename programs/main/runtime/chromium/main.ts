/**
 * The entry of the application over Node.js and Chromium.
 *
 *     node out/mainOverChromium.js --data-folder=FOLDER --system=darwin --remote-debugging-port=N
 *
 * Each argument may be left out, and any other goes to Chromium, as with Electron. A parent process
 * with a message channel to this one plays the computer around the application. Without a parent, a
 * person at the terminal does.
 */
import { findPackageJSON } from 'node:module';
import { dirname, join } from 'node:path';
import packageFile from '../../../../package.json' with { type: 'json' };
import { startTheApplication } from '../../application.ts';
import { createChromiumRuntime, type ChromiumRuntime } from './chromiumRuntime.ts';
import { createQuestionTeller, workFromTheTerminal } from './terminal.ts';

export type FromTheParent =
  | Parameters<ChromiumRuntime['act']>[0]
  /** A DevTools message for the window's browser. Null opens a new line to it. */
  | { readonly devTools: object | null };

const PROGRAMS = import.meta.dirname;
/** The system that the computer is taken for, such as "darwin". */
const SYSTEM_ARGUMENT = '--system=';
const SYSTEM = process.argv.find((argument) => argument.startsWith(SYSTEM_ARGUMENT));
const HAS_A_DISPLAY = Boolean(process.env.DISPLAY ?? process.env.WAYLAND_DISPLAY);

const tellTheQuestions = createQuestionTeller();

const runtime = createChromiumRuntime({
  platform: SYSTEM?.slice(SYSTEM_ARGUMENT.length) ?? process.platform,
  applicationFolder: dirname(findPackageJSON(import.meta.url) ?? PROGRAMS),
  browserArguments: [...process.argv.slice(2), ...(HAS_A_DISPLAY ? [] : ['--headless'])],
  bridgeScriptFile: join(PROGRAMS, 'bridge.cjs'),
  version: packageFile.version,
  isAttended: process.send !== undefined || process.stdin.isTTY,
  changed() {
    if (process.send) process.send(runtime.seen());
    else tellTheQuestions(runtime.seen().questions);
  },
  exit: () => process.exit(),
});

let line: ReturnType<ChromiumRuntime['openALine']> | null = null;

async function obey(message: FromTheParent): Promise<void> {
  if (!('devTools' in message)) {
    runtime.act(message);
  } else if (message.devTools) {
    (await line)?.send(message.devTools);
  } else {
    line = runtime.openALine((devTools) => process.send?.({ devTools }));
    await line;
  }
}

if (process.send) {
  process.on('message', (message: FromTheParent) => void obey(message).catch(console.error));
  process.once('disconnect', () => process.exit(1));
} else {
  workFromTheTerminal(runtime);
}
process.on('SIGINT', () => runtime.application.quit());
process.on('SIGTERM', () => runtime.application.quit());

startTheApplication(runtime, PROGRAMS);
