/** The capture process's end of the line to the main process that started it. */
import type { MessageFromTheCapture } from '../shared/protocol/captureMessages.ts';

export type LineToTheMainProcess = {
  /** Never fails: a main process that has gone is told of by the line's closing. */
  post(message: MessageFromTheCapture): void;
  onMessage(listener: (message: unknown) => void): void;
  /** At once when it has closed already. */
  onClosed(listener: () => void): void;
};

/** What a utility process of the desktop's runtime has in place of a fork's channel. */
type ParentPort = {
  postMessage(message: unknown): void;
  on(event: 'message', listener: (event: { data: unknown }) => void): void;
};

export function lineToTheMainProcess(): LineToTheMainProcess {
  const { parentPort } = process as { parentPort?: ParentPort };
  if (parentPort) return throughThePort(parentPort);
  if (process.send) return throughTheForksChannel();
  throw new Error('the capture process was started by itself, with nobody to report to');
}

/** Its closing is never told, as the runtime ends this process together with the main process. */
function throughThePort(port: ParentPort): LineToTheMainProcess {
  return {
    post: (message) => port.postMessage(message),
    onMessage: (listener) => port.on('message', ({ data }) => listener(data)),
    onClosed() {},
  };
}

function throughTheForksChannel(): LineToTheMainProcess {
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
