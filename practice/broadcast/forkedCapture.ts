/** Starts a capture process as the desktop does, and puts calls to it over the fork's channel. */
import { fork, type ChildProcess } from 'node:child_process';
import { once } from 'node:events';
import type {
  MessageFromTheCapture,
  MessageToTheCapture,
  WhatACallAsks,
} from '../../shell/shared/protocol/captureMessages.ts';
import type { CaptureAnswer } from '../../shell/shared/protocol/captureProtocol.ts';

export type ForkedCapture = {
  readonly child: ChildProcess;
  post(message: MessageToTheCapture): void;
  /** Never answered by a process that ends meanwhile. */
  ask(call: WhatACallAsks): Promise<CaptureAnswer>;
  /** Closes the line, on which the process ends in order. Gives its exit code. */
  close(): Promise<number | null>;
};

/** `heard` gets every message, answers included. */
export function forkTheCapture(
  program: string,
  programArguments: readonly string[],
  environment: Readonly<Record<string, string>>,
  heard: (message: MessageFromTheCapture) => void,
): ForkedCapture {
  const child = fork(program, programArguments, {
    env: { ...process.env, ...environment },
    // A group of its own: a terminal's Ctrl-C would end its ffmpegs with sound still in them.
    detached: true,
  });
  const ended = once(child, 'exit');
  const waiting = new Map<number, (answer: CaptureAnswer) => void>();
  let lastId = 0;

  child.on('message', (message: MessageFromTheCapture) => {
    heard(message);
    if (message.kind !== 'answer') return;
    const { kind: _kind, id, ...answer } = message;
    waiting.get(id)?.(answer);
    waiting.delete(id);
  });

  const post = (message: MessageToTheCapture): void => void child.send(message);
  return {
    child,
    post,
    ask: (call) =>
      new Promise((resolve) => {
        lastId += 1;
        waiting.set(lastId, resolve);
        post({ kind: 'call', id: lastId, ...call });
      }),
    async close() {
      if (child.connected) child.disconnect();
      const [exitCode] = (await ended) as [number | null];
      return exitCode;
    },
  };
}
