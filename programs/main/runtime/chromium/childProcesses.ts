/**
 * Child processes like Electron's: each has a line for messages, and none runs for long after this
 * one.
 */
import { fork } from 'node:child_process';
import { once } from 'node:events';
import type { ChildProcessEvents, StartAChildProcess } from '../desktopRuntime.ts';
import { createListeners } from './listeners.ts';

export type ChildProcesses = {
  readonly start: StartAChildProcess;
  readonly running: () => { name: string; processId: number | null }[];
  /**
   * Halts or continues the processes and the programs that they started, as a computer's sleep
   * does.
   */
  readonly signal: (name: 'SIGSTOP' | 'SIGCONT') => void;
  /** Closes the processes' lines, on which they end in order. One that takes too long is killed. */
  readonly end: () => Promise<void>;
};

const ENDED_WITHIN_MILLISECONDS = 5000;

export function createChildProcesses(): ChildProcesses {
  const running = new Map<ReturnType<typeof fork>, string>();

  return {
    running: () => [...running].map(([child, name]) => ({ name, processId: child.pid ?? null })),
    signal(name) {
      for (const child of running.keys()) signal(child, name);
    },
    async end() {
      await Promise.all(
        [...running.keys()].map(async (child) => {
          const ended = once(child, 'exit');
          const timer = setTimeout(() => signal(child, 'SIGKILL'), ENDED_WITHIN_MILLISECONDS);
          if (child.connected) child.disconnect();
          await ended;
          clearTimeout(timer);
        }),
      );
    },
    start(file, processArguments, name) {
      const { on, tell } = createListeners<ChildProcessEvents>();
      const child = fork(file, processArguments, {
        execArgv: [`--title=${name}`],
        serialization: 'advanced',
        // The process gets a group of its own: a terminal's Ctrl-C would end its ffmpegs with sound
        // still in them.
        detached: true,
      });
      running.set(child, name);
      const takeTheEnd = (code: number | null) => {
        if (running.delete(child)) tell('exit', code);
      };
      child.once('spawn', () => tell('spawned'));
      child.on('message', (message) => tell('message', message));
      child.once('exit', takeTheEnd);
      child.on('error', (error) => {
        console.error(`${name}: ${error.message}`);
        // A process that never started tells of no exit.
        if (child.pid === undefined) takeTheEnd(null);
      });
      return {
        on,
        processId: () => child.pid ?? null,
        post(message) {
          if (!child.connected) throw new Error('its line is closed');
          child.send(message as object);
        },
        end: () => void child.kill(),
      };
    },
  };
}

/** Signals the process and the programs that it started, which are in its group. */
function signal(child: ReturnType<typeof fork>, name: NodeJS.Signals): void {
  try {
    if (child.pid !== undefined) process.kill(-child.pid, name);
  } catch {
    // The whole group has ended.
  }
}
