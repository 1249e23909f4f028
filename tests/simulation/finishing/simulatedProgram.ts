/**
 * The finishing process, which can be killed between any two of its steps: the disk is then as it was
 * at that moment, whatever the process still wrote, and the next one begins with that.
 */
import { cpSync, rmSync } from 'node:fs';
import type { RecordingCallName } from '../../../protocol/calls.ts';
import type { AsTheMainProcessHasIt, FinishingAnswer } from '../../../protocol/finishMessages.ts';
import type { HeldByTheCapture } from '../../../protocol/finishProtocol.ts';
import {
  createFinishingHost,
  type FinishingHost,
  type FinishingHostParts,
} from '../../../programs/finish/host/finishingHost.ts';
import { createHandTimers, type HandTimers } from '../../../testing/handTimers.ts';
import { createSimulatedLine, type SimulatedLine } from './simulatedLine.ts';

export type SimulatedProgram = {
  readonly line: SimulatedLine;
  readonly host: FinishingHost;
  /** Null when the process was killed before anybody heard the answer. */
  ask(call: RecordingCallName, asked: Record<string, unknown>): Promise<FinishingAnswer | null>;
  hold(held: HeldByTheCapture): void;
  signIn(token: string | null): void;
  /** Waits until the process waits for an answer, or has nothing to do. */
  settle(): Promise<void>;
  /** Kills the process once it has logged, or looked at the clock, this many times. */
  killAfter(steps: number): void;
  startAgain(): void;
  /** Starts the whole application again: the main process has forgotten what it knew. */
  startTheAppAgain(): void;
  timePassed(milliseconds: number): void;
};

export type SimulatedProgramParts = Pick<FinishingHostParts, 'runFolder' | 'ffmpegPath' | 'log'> & {
  /** Where the disk is kept as a kill leaves it. */
  readonly folderOfTheKilled: string;
  readonly vorbelsAddress: string;
  readonly now: () => number;
  readonly asks: (what: string) => void;
  readonly serversOver: (
    line: SimulatedLine,
  ) => Required<Pick<FinishingHostParts, 'vorbelsAt' | 'newWire'>>;
};

type OneProcess = {
  readonly host: FinishingHost;
  readonly line: SimulatedLine;
  readonly timers: HandTimers;
  stepsToLive: number;
  isDead: boolean;
};

export function createSimulatedProgram(parts: SimulatedProgramParts): SimulatedProgram {
  const { runFolder, folderOfTheKilled, ffmpegPath, log, now, asks } = parts;
  let joinsFailed: string[] = [];
  let said: string[] = [];
  let held: HeldByTheCapture = { said: true, recording: null, pid: null, broadcasting: false };
  let token: string | null = null;
  let running = start();

  function asTheMainProcessHasIt(): AsTheMainProcessHasIt {
    return { held, joinsFailedSinceTheAppStarted: joinsFailed, saidSinceTheAppStarted: said };
  }

  function start(): OneProcess {
    const line = createSimulatedLine((what) => {
      if (!started.isDead) asks(what);
    });
    const timers = createHandTimers();
    const takeAStep = () => {
      if (started.isDead) return;
      started.stepsToLive -= 1;
      if (started.stepsToLive > 0) return;
      started.isDead = true;
      log('the process is killed');
      cpSync(runFolder, folderOfTheKilled, { recursive: true, preserveTimestamps: true });
    };
    const host = createFinishingHost({
      runFolder,
      ffmpegPath,
      log(text) {
        if (!started.isDead) log(text);
        takeAStep();
      },
      tell(message) {
        if (message.kind !== 'remembered' || started.isDead) return;
        const { remembered } = message;
        if (remembered.kind === 'joinFailed') joinsFailed.push(remembered.recording);
        else said.push(remembered.what);
      },
      clock() {
        takeAStep();
        return now();
      },
      timers,
      ...parts.serversOver(line),
    });
    const started: OneProcess = { host, line, timers, stepsToLive: Infinity, isDead: false };
    host.takeIn(asTheMainProcessHasIt());
    host.tokenChanged(token);
    host.setUp(parts.vorbelsAddress, true);
    return started;
  }

  async function settle(): Promise<void> {
    const { host, line, isDead } = running;
    await Promise.race([line.arrival(), host.runsDone()]);
    await host.joinsDone();
    if (!isDead && !running.isDead) return;
    rmSync(runFolder, { recursive: true });
    cpSync(folderOfTheKilled, runFolder, { recursive: true, preserveTimestamps: true });
    rmSync(folderOfTheKilled, { recursive: true });
    running = start();
    await settle();
  }

  return {
    get line() {
      return running.line;
    },
    get host() {
      return running.host;
    },
    async ask(call, asked) {
      const askedOf = running;
      const answer = await askedOf.host.calls[call]({ atClock: now(), ...asked });
      const isHeard = !askedOf.isDead;
      await settle();
      return isHeard ? answer : null;
    },
    hold(given) {
      held = given;
      running.host.heldChanged(held);
    },
    signIn(given) {
      token = given;
      running.host.tokenChanged(token);
      running.host.run('finishWith');
    },
    settle,
    killAfter: (steps) => void (running.stepsToLive = steps),
    startAgain: () => void (running = start()),
    startTheAppAgain() {
      joinsFailed = [];
      said = [];
      running = start();
    },
    timePassed: (milliseconds) => running.timers.pass(milliseconds),
  };
}
