/** What the updaters of both systems start with. */
import { readFile } from 'node:fs/promises';
import type { Timers } from '../../../tools/timers.ts';
import type { DesktopRuntime } from '../runtime/desktopRuntime.ts';
import type { RunTool } from './systemTool.ts';
import type { Updates } from './updateCycle.ts';

export type StartUpdatesParts = {
  readonly runtime: Pick<DesktopRuntime, 'computer' | 'dialogs' | 'fetch' | 'updates'>;
  /** The application's own package.json. */
  readonly manifestFile: string;
  readonly dataFolder: string;
  /** Whether a broadcast or a send is under way. */
  readonly isBusy: () => boolean;
  readonly log: (line: string) => void;
  /** Writes a line in the capture's log, which is kept when the application ends. */
  readonly note: (text: string) => void;
  readonly timers?: Timers;
  readonly run?: RunTool;
};

export async function manifestIn(file: string): Promise<unknown> {
  return JSON.parse(await readFile(file, 'utf8'));
}

export function createLogAndNote({ log, note }: StartUpdatesParts): (line: string) => void {
  return (line) => {
    log(line);
    note(line);
  };
}

export function started<Started extends Updates>(
  updates: Started,
  parts: StartUpdatesParts,
): Started {
  updates.busyChanged(parts.isBusy());
  updates.start();
  return updates;
}
