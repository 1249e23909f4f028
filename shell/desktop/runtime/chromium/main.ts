/**
 * The entry of the application over Node.js and Chromium.
 *
 *     node out/mainOverChromium.js --data-folder=FOLDER --remote-debugging-port=N --headless --system=darwin
 *
 * Each argument may be left out. A parent process with a message channel to this one works the computer
 * around the application; without one, a person does at the terminal.
 */
import { join } from 'node:path';
import packageFile from '../../../../package.json' with { type: 'json' };
import { startTheApplication } from '../../application.ts';
import { createChromiumRuntime, type ChromiumRuntime } from './chromiumRuntime.ts';
import { workFromTheTerminal } from './terminal.ts';

const PROGRAMS = import.meta.dirname;

const runtime = createChromiumRuntime({
  platform: valueOf('--system') ?? process.platform,
  debuggingPort: Number(valueOf('--remote-debugging-port') ?? 0),
  isShown:
    !process.argv.includes('--headless') &&
    Boolean(process.env.DISPLAY ?? process.env.WAYLAND_DISPLAY),
  bridgeScriptFile: join(PROGRAMS, 'bridge.cjs'),
  version: packageFile.version,
  changed: () => process.send?.(runtime.seen()),
});

if (process.send) {
  process.on('message', (act) => runtime.act(act as Parameters<ChromiumRuntime['act']>[0]));
  process.once('disconnect', () => process.exit(1));
} else {
  workFromTheTerminal(runtime);
}
process.on('SIGINT', () => runtime.application.quit());
process.on('SIGTERM', () => runtime.application.quit());

startTheApplication(runtime, PROGRAMS);

function valueOf(name: string): string | undefined {
  return process.argv.find((argument) => argument.startsWith(`${name}=`))?.slice(name.length + 1);
}
