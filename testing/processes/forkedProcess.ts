/** Starts a child process as the desktop does, and puts calls to it over the fork's channel. */
import { fork, type ChildProcess, type ForkOptions } from 'node:child_process';
import { once } from 'node:events';

/** What goes over the line to a child process, either way. */
type OverTheLine = { heard: { kind: string }; told: object; call: object; answer: object };

export type ForkedProcess<Line extends OverTheLine> = {
  readonly child: ChildProcess;
  readonly post: (message: Line['told']) => void;
  /** Calls the process. The answer never comes if the process ends meanwhile. */
  readonly ask: (call: Line['call']) => Promise<Line['answer']>;
  /** Closes the line, at which the process ends in order, and gives its exit code. */
  readonly close: () => Promise<number | null>;
};

/** `heard` gets every message, answers included. */
export function forkAProcess<Line extends OverTheLine>(
  program: string,
  programArguments: readonly string[],
  environment: Readonly<Record<string, string>>,
  heard: (message: Line['heard']) => void,
  options: ForkOptions = {},
): ForkedProcess<Line> {
  const child = fork(program, programArguments, {
    ...options,
    env: { ...process.env, ...environment },
    // In a group of its own, as a terminal's Ctrl-C would end its ffmpegs with sound still in them.
    detached: true,
  });
  const ended = once(child, 'exit');
  const waiting = new Map<unknown, (answer: Line['answer']) => void>();
  let lastId = 0;

  child.on('message', (message: Line['heard'] & { id?: number }) => {
    heard(message);
    if (message.kind !== 'answer') return;
    const { kind: _kind, id, ...answer } = message;
    waiting.get(id)?.(answer);
    waiting.delete(id);
  });

  return {
    child,
    post: (message) => void child.send(message),
    ask: (call) =>
      new Promise((resolve) => {
        lastId += 1;
        waiting.set(lastId, resolve);
        child.send({ kind: 'call', id: lastId, ...call });
      }),
    async close() {
      if (child.connected) child.disconnect();
      const [exitCode] = (await ended) as [number | null];
      return exitCode;
    },
  };
}
