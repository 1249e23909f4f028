/** A child program that says, takes and ends what a test tells it to. */
import { Readable, Writable } from 'node:stream';
import { setImmediate } from 'node:timers/promises';
import type {
  ProgramExit,
  RunningProgram,
} from '../../programs/shared/processes/runningProgram.ts';

export type HandProgram = RunningProgram & {
  /** Done once whoever reads its output has been given the bytes. */
  give(bytes: Uint8Array): Promise<void>;
  /** Done once whoever waits for its exit has been told. */
  exit(exit: ProgramExit): Promise<void>;
  /** Everything written to its input so far. */
  taken(): Buffer;
  hasBeenEnded(): boolean;
};

export function createHandProgram(linesSaid: readonly string[] = []): HandProgram {
  const { promise: exited, resolve } = Promise.withResolvers<ProgramExit>();
  const taken: Buffer[] = [];
  const standardOutput = new Readable({ read() {} });
  let hasBeenEnded = false;
  return {
    linesSaid: () => [...linesSaid],
    processId: null,
    standardInput: new Writable({
      write(bytes: Buffer, _encoding, done) {
        taken.push(bytes);
        done();
      },
      final(done) {
        resolve({ code: 0, signal: null });
        done();
      },
    }),
    standardOutput,
    end() {
      hasBeenEnded = true;
      resolve({ code: null, signal: 'SIGKILL' });
    },
    exited,
    async give(bytes) {
      standardOutput.push(bytes);
      await setImmediate();
    },
    async exit(exit) {
      resolve(exit);
      await setImmediate();
    },
    taken: () => Buffer.concat(taken),
    hasBeenEnded: () => hasBeenEnded,
  };
}
