/** Child processes of the main process that start, say and end what a test tells them to. */
import type {
  ChildProcess,
  ChildProcessEvents,
} from '../../programs/main/runtime/desktopRuntime.ts';

export type HandChild = ChildProcess & {
  says(message: object): void;
  exits(code?: number | null): void;
  /** What the process was told since this was last called. */
  told(): Record<string, unknown>[];
  /** True while the process is about to end: nothing can be posted to it. */
  isGoing: boolean;
  hasBeenAskedToEnd: boolean;
};

export type HandChildren = {
  start(): HandChild;
  /** Every process started so far. */
  readonly all: HandChild[];
  last(): HandChild;
};

export function createHandChildren(): HandChildren {
  const all: HandChild[] = [];
  return {
    all,
    start() {
      const child = createHandChild(all.length + 1);
      all.push(child);
      return child;
    },
    last() {
      const child = all.at(-1);
      if (!child) throw new Error('no child process was started');
      return child;
    },
  };
}

function createHandChild(processId: number): HandChild {
  const listeners: { [Event in keyof ChildProcessEvents]: Function[] } = {
    spawned: [],
    message: [],
    exit: [],
  };
  const told: Record<string, unknown>[] = [];
  let isSpawned = false;
  const tell = (event: keyof ChildProcessEvents, ...details: unknown[]) => {
    for (const listener of listeners[event]) listener(...details);
  };
  return {
    processId: () => processId,
    on: (event, listener) => void listeners[event].push(listener),
    post(message) {
      if (this.isGoing) throw new Error('it is going');
      told.push(message as Record<string, unknown>);
    },
    end() {
      this.hasBeenAskedToEnd = true;
    },
    says(message) {
      if (!isSpawned) tell('spawned');
      isSpawned = true;
      tell('message', message);
    },
    exits: (code = 1) => tell('exit', code),
    told: () => told.splice(0),
    isGoing: false,
    hasBeenAskedToEnd: false,
  };
}
