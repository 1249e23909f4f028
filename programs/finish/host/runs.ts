/**
 * The runs of the finishing job, and what the main process is told of them: whether a recording is
 * being sent now, and whether a run comes back soon to send one, for which a closed window may keep
 * the application open.
 */
import type { MessageFromTheFinishing } from '../../../protocol/finishMessages.ts';
import type { RunAskedBecause } from '../../../protocol/finishProtocol.ts';
import type { Timers } from '../../../tools/timers.ts';
import type { FinishingRun } from '../job/finishingJobParts.ts';
import { createFinishQueue, type FollowedBy, type RunResult } from '../rules/finishQueue.ts';

export type Runs = {
  /** Called once the main process has said what a run needs. */
  readonly begin: () => void;
  readonly ask: (because: RunAskedBecause) => void;
  /**
   * Asks for a run that first sends a stop. The run at work ends at its next step, whatever it is
   * sending.
   */
  readonly askForAStop: (because: RunAskedBecause) => void;
  /** Told when a recording begins to be sent, and when that ends. */
  readonly sendIs: (inHand: boolean) => void;
  /**
   * Keeps a run owed until one has begun after this time, or nothing is due any more. The wait for
   * Wowza's recording so outlasts a run that vorbels does not answer, and ends though it never does.
   */
  readonly lastBytesWait: (untilClock: number) => void;
  /** Sends nothing more in the run at work, which otherwise goes on. `why` is for the log. */
  readonly cutTheSend: (why: string) => void;
  /** Stops the run at work, and begins no more until the quit is given up. */
  readonly quit: () => void;
  readonly quitGivenUp: () => Promise<void>;
  /** Settles once no run is at work. */
  readonly settled: () => Promise<void>;
};

export type RunsParts = {
  /** Null until the main process has said what a run needs. */
  readonly makeARun: () => Promise<FinishingRun | null>;
  /** The capture broadcasts, or is about to. */
  readonly lineIsTheMeetings: () => boolean;
  /** The calendar clock. */
  readonly clock: () => number;
  readonly log: (line: string) => void;
  readonly tell: (message: MessageFromTheFinishing) => void;
  readonly timers: Timers;
};

type RunAtWork = {
  readonly run: FinishingRun;
  sendIsCut: boolean;
  /** The send was cut for something that passes: a wake, a broadcast, a press. */
  isCutForNow: boolean;
};

type HowARunLeftThings = {
  readonly nothingDue: boolean;
  readonly comesBackWhateverTheWait: boolean;
};

const A_RUN_TO_COME_BACK_FOR_WITHIN_MILLISECONDS = 60_000;

const CUT_AS_THE_APP_QUITS =
  'the app is quitting: it carries on from where ve-zevoda got to the next time Ondraval is opened';

const CUT_FOR_A_STOP =
  'vorbels may need the stop of a meeting that is over: it carries on from where ve-zevoda got to';

export function createRuns(parts: RunsParts): Runs {
  const { makeARun, lineIsTheMeetings, clock, log, tell, timers } = parts;
  let queue = newQueue();
  let hasBegun = false;
  let isQuitting = false;
  let atWork: RunAtWork | null = null;
  let lastRunLeft: HowARunLeftThings | null = null;
  let sendIsInHand = false;
  let bytesAreGoing = false;
  let runIsOwed = false;
  let lastBytesWaitUntilClock = 0;

  function newQueue() {
    return createFinishQueue({ run: runOnce, log, timers, afterARun });
  }

  async function runOnce(): Promise<RunResult> {
    const run = await makeARun();
    if (run === null) return 'nothingMoreToDo';
    const now: RunAtWork = { run, sendIsCut: false, isCutForNow: false };
    atWork = now;
    const beganAtClock = clock();
    // The quit may have come while the run was made.
    if (isQuitting) run.stopNow();
    try {
      return await run.run();
    } finally {
      atWork = null;
      followTheBytes();
      lastRunLeft = {
        nothingDue: run.leftNothingDueToComeBackTo(),
        comesBackWhateverTheWait:
          now.isCutForNow || lineIsTheMeetings() || beganAtClock < lastBytesWaitUntilClock,
      };
    }
  }

  function afterARun({ runsAgainNow, comingBackAfter }: FollowedBy): void {
    const left = lastRunLeft;
    lastRunLeft = null;
    if (left === null || !runIsOwed) return;
    if (left.nothingDue) {
      aRunIsOwed(false);
      return;
    }
    const isSoon =
      comingBackAfter !== null && comingBackAfter <= A_RUN_TO_COME_BACK_FOR_WITHIN_MILLISECONDS;
    if (runsAgainNow || left.comesBackWhateverTheWait || isSoon) return;
    log(saysNoRunIsToComeBackSoon(comingBackAfter));
    aRunIsOwed(false);
  }

  function followTheBytes(): void {
    const areGoing = sendIsInHand && atWork !== null && !atWork.sendIsCut;
    if (areGoing) aRunIsOwed(true);
    if (areGoing === bytesAreGoing) return;
    bytesAreGoing = areGoing;
    tell({ kind: 'sending', going: areGoing });
  }

  function aRunIsOwed(owed: boolean): void {
    if (owed === runIsOwed) return;
    runIsOwed = owed;
    tell({ kind: 'runToComeBackFor', owed });
  }

  function theSendIsCut(why: string): void {
    if (atWork !== null) {
      if (bytesAreGoing) log(`finishing: the send in hand is cut, as ${why}`);
      atWork.sendIsCut = true;
    }
    followTheBytes();
  }

  return {
    begin() {
      hasBegun = true;
      if (!isQuitting) queue.begin();
    },
    ask: (because) => queue.ask(because),
    askForAStop(because) {
      atWork?.run.stopNow();
      theSendIsCut(CUT_FOR_A_STOP);
      queue.ask(because);
    },
    sendIs(inHand) {
      sendIsInHand = inHand;
      followTheBytes();
    },
    lastBytesWait(untilClock) {
      lastBytesWaitUntilClock = Math.max(lastBytesWaitUntilClock, untilClock);
    },
    cutTheSend(why) {
      atWork?.run.cutTheSend();
      if (atWork !== null) atWork.isCutForNow = true;
      theSendIsCut(why);
    },
    quit() {
      isQuitting = true;
      atWork?.run.stopNow();
      theSendIsCut(CUT_AS_THE_APP_QUITS);
      aRunIsOwed(false);
      void queue.end();
    },
    async quitGivenUp() {
      if (!isQuitting) {
        queue.ask('quitGivenUp');
        return;
      }
      isQuitting = false;
      const ended = queue;
      // No new run may begin beside the one that the quit stopped.
      await ended.settled();
      if (isQuitting || queue !== ended) return;
      queue = newQueue();
      if (hasBegun) queue.begin('quitGivenUp');
    },
    async settled() {
      await queue.settled();
    },
  };
}

function saysNoRunIsToComeBackSoon(comingBackAfter: number | null): string {
  const next =
    comingBackAfter === null
      ? 'no run is to come back for what is due'
      : `the next run is ${comingBackAfter / 1000} s away, more than a minute`;
  return (
    `finishing: ${next}, so a window closed on Windows no longer keeps the app open for it: it ` +
    'goes at a later run, or the next time Ondraval is opened'
  );
}
