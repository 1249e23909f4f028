/**
 * The only road to the capture process. It keeps one running, passes the screens' calls to it in the
 * order in which they were made, holds its latest status, and tells each new process what it must
 * know before its first call.
 */
import type {
  MessageFromTheCapture,
  MessageToTheCapture,
  WhatACallAsks,
} from '../../../protocol/captureMessages.ts';
import {
  NOT_CAPTURING,
  type CaptureAnswer,
  type CaptureLevel,
  type CaptureStatus,
  type ComputerCondition,
  type PowerEvent,
} from '../../../protocol/captureProtocol.ts';
import type { PlainAnswer, StatusAsKept } from '../../../protocol/bridge.ts';
import type { HeldByTheCapture } from '../../../protocol/finishProtocol.ts';
import type { WaysTable } from '../../../protocol/waysTable.ts';
import { messageOf } from '../../shared/errors.ts';
import { realTimers, type Timers } from '../../../tools/timers.ts';
import { createTurns } from '../../shared/turns.ts';
import type { ChildProcess } from '../runtime/desktopRuntime.ts';
import { createCaptureHold } from './captureHold.ts';
import { createCaptureRestart } from './captureRestart.ts';
import { createSupervisedChild, type NoAnswerBecause, type Outcome } from './supervisedChild.ts';

export type CaptureWatch = {
  start(): void;
  ask(call: WhatACallAsks): Promise<CaptureAnswer>;
  latestStatus(): CaptureStatus;
  /** Which recording the capture holds, and nobody else may touch. */
  held(): HeldByTheCapture;
  /**
   * Ends a capture process that no longer answers, for the officer who asks for it. The next one
   * starts by itself.
   */
  startAgain(): Promise<PlainAnswer>;
  /**
   * Answered at once, with the status's age, so that the screens can judge whether statuses still
   * come.
   */
  latestStatusAndAge(): StatusAsKept;
  /** Writes a line in the capture's log, which is kept when the application ends. */
  note(text: string): void;
  /** The number is that of the event's line in the file of power events. */
  power(event: PowerEvent, atClock: number, number: number): void;
  condition(condition: ComputerCondition): void;
  ways(table: WaysTable): void;
  /** No capture process is started after this. The one that runs is left alone. */
  end(): void;
};

export type CaptureWatchParts = {
  readonly startTheProcess: () => ChildProcess;
  readonly tellTheScreens: {
    readonly status: (status: CaptureStatus) => void;
    readonly level: (level: CaptureLevel) => void;
  };
  readonly statusChanged: (status: CaptureStatus) => void;
  readonly heldChanged: () => void;
  readonly showTheWindow: () => void;
  readonly log: (line: string) => void;
  /** Finds out how the hosts that the call names are reached. Null when that is known already. */
  readonly waysFirst?: (call: WhatACallAsks) => Promise<void> | null;
  readonly timers?: Timers;
  readonly monotonicMilliseconds?: () => number;
};

type CapturesLine = {
  heard: MessageFromTheCapture;
  told: MessageToTheCapture;
  call: WhatACallAsks;
  answer: CaptureAnswer;
};

/** The capture answers a call when it has taken it, not when it has acted on it. */
const CALL_ANSWERED_WITHIN_MILLISECONDS = 10_000;
/** A network check has four steps, each of up to 10 s, and is answered when they are over. */
const NETWORK_CHECK_ANSWERED_WITHIN_MILLISECONDS = 60_000;
const POWER_MESSAGES_KEPT_AT_MOST = 64;
const NOTES_KEPT_AT_MOST = 64;

export const MESSAGE_CAPTURE_NOT_READY =
  'The broadcast is not ready on this device yet. Try again in a moment.';
export const MESSAGE_CAPTURE_NOT_ANSWERING = "This device's broadcast did not answer. Try again.";
export const MESSAGE_CAPTURE_ENDED =
  'The broadcast stopped on this device before it could answer. Try again.';

const SENTENCES: Readonly<Record<NoAnswerBecause, string>> = {
  notReady: MESSAGE_CAPTURE_NOT_READY,
  notAnswering: MESSAGE_CAPTURE_NOT_ANSWERING,
  ended: MESSAGE_CAPTURE_ENDED,
};

/**
 * Calls that succeed also while no capture process runs, as an idle capture would have nothing to
 * do for them.
 */
const ANSWERED_AS_IDLE: readonly WhatACallAsks['call'][] = [
  'stop',
  'stillGoingOn',
  'chooseInput',
  'letGoOfMute',
  'adjournmentSoundOff',
  'endTheTest',
];

export function createCaptureWatch(parts: CaptureWatchParts): CaptureWatch {
  const {
    tellTheScreens,
    log,
    waysFirst = () => null,
    timers = realTimers,
    monotonicMilliseconds = () => performance.now(),
  } = parts;
  const inTurn = createTurns();
  const hold = createCaptureHold(parts.heldChanged);
  const restart = createCaptureRestart({ log, timers });
  let status = NOT_CAPTURING;
  let statusTakenAt = monotonicMilliseconds();
  let statusesTaken = 0;
  /** The power events that no ready process has been given yet, the oldest first. */
  let powerOwed: Extract<MessageToTheCapture, { kind: 'power' }>[] = [];
  /** The notes that no capture process was there to write, the oldest first. */
  let notesOwed: string[] = [];
  let condition: ComputerCondition | null = null;
  let ways: WaysTable | null = null;

  const capture = createSupervisedChild<CapturesLine>({
    name: 'capture',
    startTheProcess() {
      const begun = parts.startTheProcess();
      hold.captureBegan(begun);
      restart.captureBegan(begun);
      return begun;
    },
    ffmpegInWords: (ffmpeg) => `ffmpeg ${ffmpeg}`,
    becameReady() {
      // The power events go first: whether a meeting is carried on depends on whether the computer
      // slept.
      giveThePowerOwed();
      giveTheCondition();
      giveTheWays();
      for (const text of notesOwed.splice(0)) note(text);
      void askForTheStatus();
    },
    heard(message) {
      if (message.kind === 'status') takeTheStatus(message.status);
      if (message.kind === 'level') tellTheScreens.level(message.level);
      if (message.kind === 'showTheWindow') {
        log('the capture asks for the window to be shown');
        parts.showTheWindow();
      }
    },
    whatItWasDoing: () => (status.phase === 'idle' ? '' : `, while ${status.phase}`),
    ended(inWords) {
      note(inWords);
      hold.captureEnded();
      restart.captureEnded();
      takeTheStatus(NOT_CAPTURING);
    },
    log,
    timers,
  });

  function takeTheStatus(taken: CaptureStatus): void {
    status = taken;
    statusTakenAt = monotonicMilliseconds();
    statusesTaken += 1;
    hold.says(taken);
    tellTheScreens.status(taken);
    parts.statusChanged(taken);
  }

  async function askForTheStatus(): Promise<void> {
    const takenBefore = statusesTaken;
    let outcome: Outcome<CaptureAnswer>;
    // An idle capture sends no status by itself, and until one has come no recording may be
    // touched.
    do outcome = await pass({ call: 'status' });
    while (isNotAnswering(outcome) && statusesTaken === takenBefore);
    if ('noAnswer' in outcome || !outcome.answer.ok || !outcome.answer.status) return;
    // A status that came in the meantime is newer, and so is the end of the process.
    if (statusesTaken === takenBefore) takeTheStatus(outcome.answer.status);
  }

  function giveThePowerOwed(): void {
    for (let next = powerOwed[0]; next; next = powerOwed[0]) {
      if (
        !capture.tell(next, `the capture process could not be told of the computer's ${next.event}`)
      )
        return;
      powerOwed.shift();
    }
  }

  function giveTheCondition(): void {
    if (condition === null) return;
    capture.tell(
      { kind: 'condition', ...condition },
      "the capture process could not be told the computer's condition",
    );
  }

  function giveTheWays(): void {
    if (ways === null) return;
    capture.tell({ kind: 'ways', ways }, 'the capture process could not be given the ways');
  }

  function note(text: string): void {
    if (capture.isReady()) {
      capture.tell({ kind: 'note', text }, "not noted in the capture's log");
    } else {
      log(`kept for the capture's log until a capture process is ready: ${text}`);
      notesOwed = [...notesOwed, text].slice(-NOTES_KEPT_AT_MOST);
    }
  }

  /** A call waits for the ways of its own hosts and for the calls before it: no Stop overtakes its Prepare. */
  async function pass(call: WhatACallAsks): Promise<Outcome<CaptureAnswer>> {
    const waysAsked = waysFirst(call)?.catch((error: unknown) =>
      log(`the system's proxy could not be asked before ${call.call}: ${messageOf(error)}`),
    );
    const { outcome } = await inTurn(async () => {
      await waysAsked;
      const within =
        call.call === 'checkTheNetwork'
          ? NETWORK_CHECK_ANSWERED_WITHIN_MILLISECONDS
          : CALL_ANSWERED_WITHIN_MILLISECONDS;
      // The promise is inside a record, so that the next call waits only until this one is posted,
      // and not for its answer.
      return { outcome: capture.ask(call, within) };
    });
    return outcome;
  }

  async function ask(call: WhatACallAsks): Promise<CaptureAnswer> {
    const isAnsweredAsIdle = ANSWERED_AS_IDLE.includes(call.call);
    if (!capture.isReady()) {
      return isAnsweredAsIdle ? { ok: true } : refusal(MESSAGE_CAPTURE_NOT_READY);
    }
    const outcome = await pass(call);
    if ('answer' in outcome) return forTheScreens(call, outcome.answer);
    if (outcome.noAnswer === 'ended' && isAnsweredAsIdle) return { ok: true };
    return refusal(SENTENCES[outcome.noAnswer]);
  }

  return {
    start: capture.start,
    ask: (call) => (call.call === 'resume' ? hold.aroundAResume(() => ask(call)) : ask(call)),
    held: hold.now,
    startAgain: restart.startTheCaptureAgain,
    latestStatus: () => status,
    latestStatusAndAge: () => ({
      status,
      ageMilliseconds: monotonicMilliseconds() - statusTakenAt,
    }),
    note,
    power(event, atClock, number) {
      powerOwed = [...powerOwed, { kind: 'power' as const, event, atClock, number }].slice(
        -POWER_MESSAGES_KEPT_AT_MOST,
      );
      if (capture.isReady()) giveThePowerOwed();
      else log(`the computer's ${event} is kept for the capture process, as none is ready`);
    },
    condition(now) {
      condition = now;
      giveTheCondition();
    },
    ways(table) {
      ways = table;
      giveTheWays();
    },
    end: capture.end,
  };

  /** Leaves out the status, which the screens are told as it changes. */
  function forTheScreens({ call }: WhatACallAsks, answer: CaptureAnswer): CaptureAnswer {
    if (!answer.ok) return refusal(answer.message);
    if (answer.results) return { ok: true, results: answer.results };
    if (call !== 'checkTheNetwork') return { ok: true };
    log('the capture process answered the network test with no results');
    return refusal(MESSAGE_CAPTURE_NOT_ANSWERING);
  }
}

function isNotAnswering(outcome: Outcome<CaptureAnswer>): boolean {
  return 'noAnswer' in outcome && outcome.noAnswer === 'notAnswering';
}

function refusal(message: string): CaptureAnswer {
  return { ok: false, message };
}
