/**
 * What the capture and the finishing process do alike: how they start, and how they talk to the
 * main process.
 */
import { traceOf } from '../errors.ts';

export type LineToTheMainProcess<Message> = {
  /** Never fails. That the main process has gone is told by `onClosed`. */
  readonly post: (message: Message) => void;
  readonly onMessage: (listener: (message: unknown) => void) => void;
  /** Calls the listener when the main process has gone; at once, if it has gone already. */
  readonly onClosed: (listener: () => void) => void;
};

/** Electron gives its utility processes this port in place of a fork's channel. */
type ParentPort = {
  postMessage(message: unknown): void;
  on(event: 'message', listener: (event: { data: unknown }) => void): void;
};

/** For a process that ends because the main process has gone. */
export const EXIT_CODE_WHEN_ASKED = 0;
export const EXIT_CODE_ON_AN_ERROR = 1;

/** `name` reads on after "the", as in "capture process". */
export async function runAsAChild(name: string, start: () => Promise<void>): Promise<void> {
  try {
    await start();
  } catch (error) {
    // The exit waits until the line is written: an exit right after a write to a pipe could cut it.
    process.stderr.write(`the ${name} could not start: ${traceOf(error)}\n`, () =>
      process.exit(EXIT_CODE_ON_AN_ERROR),
    );
  }
}

/** What follows the prefix, in the first argument that begins with it. */
export function argumentOf(prefix: string): string | null {
  const given = process.argv.find((argument) => argument.startsWith(prefix));
  return given === undefined ? null : given.slice(prefix.length);
}

export function lineToTheMainProcess<Message>(): LineToTheMainProcess<Message> {
  const { parentPort } = process as { parentPort?: ParentPort };
  if (parentPort) return throughThePort(parentPort);
  if (process.send) return throughTheForksChannel();
  throw new Error('it was started by itself, with nobody to report to');
}

/**
 * `onClosed` has nothing to tell here, as the runtime ends this process together with the main
 * process.
 */
function throughThePort<Message>(port: ParentPort): LineToTheMainProcess<Message> {
  return {
    post: (message) => port.postMessage(message),
    onMessage: (listener) => port.on('message', ({ data }) => listener(data)),
    onClosed() {},
  };
}

function throughTheForksChannel<Message>(): LineToTheMainProcess<Message> {
  return {
    post(message) {
      if (process.connected) process.send?.(message, undefined, undefined, () => {});
    },
    onMessage: (listener) => void process.on('message', listener),
    onClosed(listener) {
      if (process.connected) process.once('disconnect', listener);
      else listener();
    },
  };
}
