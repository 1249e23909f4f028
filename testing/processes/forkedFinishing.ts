/** A finishing process, told what the main process tells it. */
import type { ForkOptions } from 'node:child_process';
import type {
  AsTheMainProcessHasIt,
  FinishingAnswer,
  MessageFromTheFinishing,
  MessageToTheFinishing,
  WhatTheFinishingIsAsked,
} from '../../protocol/finishMessages.ts';
import type { HeldByTheCapture, RunAskedBecause } from '../../protocol/finishProtocol.ts';
import { forkAProcess, type ForkedProcess } from './forkedProcess.ts';

type FinishingsLine = {
  heard: MessageFromTheFinishing;
  told: MessageToTheFinishing;
  call: WhatTheFinishingIsAsked;
  answer: FinishingAnswer;
};

export type ForkedFinishing = ForkedProcess<FinishingsLine> & {
  /** Call this once the process is ready. Its first run follows. */
  readonly setUp: (vorbelsAddress: string, token: string) => void;
  /** Says what the capture holds: nothing, until this is called. */
  readonly captureHolds: (held: HeldByTheCapture) => void;
  readonly run: (because: RunAskedBecause) => void;
};

export const NOTHING_HELD: HeldByTheCapture = {
  said: true,
  recording: null,
  pid: null,
  broadcasting: false,
};

export function forkTheFinishing(
  program: string,
  programArguments: readonly string[],
  environment: Readonly<Record<string, string>>,
  heard: (message: MessageFromTheFinishing) => void,
  options?: ForkOptions,
): ForkedFinishing {
  const has: AsTheMainProcessHasIt = {
    held: NOTHING_HELD,
    joinsFailedSinceTheAppStarted: [],
    saidSinceTheAppStarted: [],
  };
  const finishing = forkAProcess<FinishingsLine>(
    program,
    programArguments,
    environment,
    heard,
    options,
  );
  let token: string | null = null;
  return {
    ...finishing,
    ask: (call) => finishing.ask({ ...call, ...has }),
    setUp(vorbelsAddress, ofThePerson) {
      token = ofThePerson;
      const server = { vorbelsAddress, developmentRun: true };
      finishing.post({ kind: 'setUp', token, ...server, quitting: false, ...has });
    },
    captureHolds(held) {
      has.held = held;
      finishing.post({ kind: 'held', held });
    },
    run: (because) => finishing.post({ kind: 'run', because, token, ...has }),
  };
}
