/**
 * When the finishing job runs. Two runs never overlap: however many are asked for during one, a
 * single run follows it, as something has changed since it began. A run that leaves work is
 * followed by another after a wait, which grows with each such run in a row. Asking for a run ends
 * that wait at once.
 */
import { messageOf } from '../../shared/errors.ts';
import type { RunAskedBecause } from '../../../protocol/finishProtocol.ts';
import { realTimers, type Timers } from '../../../tools/timers.ts';

export type RunResult = 'nothingMoreToDo' | 'comeBack';

export type FollowedBy = {
  readonly runsAgainNow: boolean;
  /** The wait that has just begun, in milliseconds. */
  readonly comingBackAfter: number | null;
};

export type FinishQueueParts = {
  run: (because: RunAskedBecause) => Promise<RunResult>;
  log: (line: string) => void;
  timers?: Timers | undefined;
  /** Called after each run, except one that ends after the queue has. */
  afterARun?: (followedBy: FollowedBy) => void;
};

export type RunQueue = {
  /** Asks for a run, and from now on for one every ten minutes. */
  begin(firstBecause?: RunAskedBecause): void;
  ask(because: RunAskedBecause): void;
  /** Ends the runs for good. The run at work is waited for, not stopped. */
  end(): Promise<void>;
  /** Settles once no run is at work. It does not wait for one that comes back later. */
  settled(): Promise<void>;
  /** The wait under way, in milliseconds. */
  readonly comingBackAfter: number | null;
};

const COME_BACK_AFTER_MILLISECONDS = 30_000;
const COME_BACK_AT_MOST_AFTER_MILLISECONDS = 600_000;
/**
 * Runs also come by themselves, so that a meeting that nobody stopped is found while the
 * application stays open.
 */
const BY_ITSELF_EVERY_MILLISECONDS = 600_000;

export function createFinishQueue(parts: FinishQueueParts): RunQueue {
  const { run, log, timers = realTimers, afterARun } = parts;
  let atWork: Promise<void> | null = null;
  let oneMoreBecause: RunAskedBecause | null = null;
  let waiting: { readonly milliseconds: number; readonly cancel: () => void } | null = null;
  let comeBacksInARow = 0;
  let isEnded = false;
  let stopAskingByItself: (() => void) | null = null;

  function ask(because: RunAskedBecause): void {
    if (isEnded) return;
    if (atWork !== null) {
      oneMoreBecause ??= because;
      return;
    }
    if (waiting !== null) {
      stopWaiting();
      comeBacksInARow = 0;
    }
    start(because);
  }

  function start(because: RunAskedBecause): void {
    // The run begins a moment later, so that it counts as at work before its own first step.
    atWork = Promise.resolve(because)
      .then(run)
      .catch((error: unknown): RunResult => {
        log(`finishing: the run failed: ${messageOf(error)}`);
        return 'comeBack';
      })
      .then(follow);
  }

  function follow(result: RunResult): void {
    atWork = null;
    if (isEnded) return;
    if (oneMoreBecause !== null) {
      const because = oneMoreBecause;
      oneMoreBecause = null;
      comeBacksInARow = 0;
      afterARun?.({ runsAgainNow: true, comingBackAfter: null });
      start(because);
    } else if (result === 'nothingMoreToDo') {
      comeBacksInARow = 0;
      afterARun?.({ runsAgainNow: false, comingBackAfter: null });
    } else {
      comeBacksInARow += 1;
      const milliseconds = Math.min(
        COME_BACK_AFTER_MILLISECONDS * comeBacksInARow,
        COME_BACK_AT_MOST_AFTER_MILLISECONDS,
      );
      const comeBack = () => {
        waiting = null;
        start('comeBack');
      };
      waiting = { milliseconds, cancel: timers.after(milliseconds, comeBack) };
      afterARun?.({ runsAgainNow: false, comingBackAfter: milliseconds });
    }
  }

  function stopWaiting(): void {
    waiting?.cancel();
    waiting = null;
  }

  function askByItself(): void {
    stopAskingByItself = timers.after(BY_ITSELF_EVERY_MILLISECONDS, () => {
      askByItself();
      ask('byItself');
    });
  }

  async function settled(): Promise<void> {
    while (atWork !== null) await atWork;
  }

  return {
    begin(firstBecause = 'ready') {
      if (isEnded || stopAskingByItself !== null) return;
      askByItself();
      ask(firstBecause);
    },
    ask,
    end() {
      isEnded = true;
      oneMoreBecause = null;
      stopWaiting();
      stopAskingByItself?.();
      return settled();
    },
    settled,
    get comingBackAfter() {
      return waiting?.milliseconds ?? null;
    },
  };
}
