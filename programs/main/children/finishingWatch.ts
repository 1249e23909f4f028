/**
 * The only road to the finishing process. It keeps one running, passes calls to it, and remembers
 * what each new process must know: the joins that failed, the log lines that are written only once,
 * and the stops that vorbels has taken but that are not yet written down.
 */
import type {
  ImportAnswer,
  LogToSupportAnswer,
  PlainAnswer,
  RecordingsAnswer,
  Refusal,
} from '../../../protocol/bridge.ts';
import type { Call, RecordingCallName } from '../../../protocol/calls.ts';
import type {
  AsTheMainProcessHasIt,
  FinishingAnswer,
  MessageFromTheFinishing,
  MessageToTheFinishing,
  WhatTheFinishingIsAsked,
} from '../../../protocol/finishMessages.ts';
import {
  countsAsBroadcasting,
  IMPORTED_AT_MOST_BYTES,
  type HeldByTheCapture,
  type RunAskedBecause,
} from '../../../protocol/finishProtocol.ts';
import type { WaysTable } from '../../../protocol/waysTable.ts';
import { toldOfSendingOnTime } from './toldOfSending.ts';
import { realTimers, type Timers } from '../../../tools/timers.ts';
import type { ChildProcess } from '../runtime/desktopRuntime.ts';
import { createStopsInHand } from './stopsInHand.ts';
import {
  createSupervisedChild,
  type NoAnswerBecause,
  type OtherMessage,
  type Outcome,
} from './supervisedChild.ts';

export type FinishingWatch = {
  start(): void;
  /** For a call whose answer only says whether it succeeded. */
  ask(call: PlainCall): Promise<PlainAnswer>;
  recordings(): Promise<RecordingsAnswer>;
  importRecording(council: string, file: string, atClock: number): Promise<ImportAnswer>;
  logToSupport(): Promise<LogToSupportAnswer>;
  /** Answered within a few seconds. A stop that is not written down by then is written later. */
  vorbelsHasTheStop(recording: string, atClock: number): Promise<PlainAnswer>;
  /** Settles once every stop is written down, however long that takes. */
  stopsWritten(): Promise<void>;
  tokenChanged(token: string | null): void;
  ways(table: WaysTable): void;
  heldChanged(): void;
  run(because: RunAskedBecause): void;
  /** Called when the computer wakes: a send's connection rarely survives a sleep. */
  cutAndRunAgain(): void;
  /** Ends the send under way, and asks for no run until the quit is given up. */
  quitting(): void;
  quitGivenUp(): void;
  onSendingChanged(listener: (isGoing: boolean) => void): void;
  onRunToComeBackForChanged(listener: (isOwed: boolean) => void): void;
  onReady(listener: () => void): void;
  /** No finishing process is started after this. */
  end(): void;
};

export type PlainCallName = Exclude<
  RecordingCallName,
  'recordings' | 'logToSupport' | 'importRecording' | 'vorbelsHasTheStop'
>;
export type PlainCall = Call<PlainCallName> & { atClock: number };

export type FinishingWatchParts = {
  readonly startTheProcess: () => ChildProcess;
  readonly whatTheCaptureHolds: () => HeldByTheCapture;
  /** Tells the screens that the recordings have changed. */
  readonly recordingsChanged: () => void;
  readonly log: (line: string) => void;
  /** The address of the vorbels that the main process itself talks to. */
  readonly vorbelsAddress: string;
  readonly developmentRun: boolean;
  readonly timers?: Timers;
  readonly monotonicMilliseconds?: () => number;
};

type FinishingsLine = {
  heard: MessageFromTheFinishing;
  told: MessageToTheFinishing;
  call: WhatTheFinishingIsAsked & AsTheMainProcessHasIt;
  answer: FinishingAnswer;
};

const CALL_ANSWERED_WITHIN_MILLISECONDS = 10_000;
const IMPORT_COPIED_AT_LEAST_BYTES_A_SECOND = 1_048_576;
/**
 * An import is answered once the file is copied in. A shorter limit would tell the officer that it
 * failed while the copy still ran, and so invite a second import of the same file.
 */
const IMPORT_ANSWERED_WITHIN_MILLISECONDS =
  CALL_ANSWERED_WITHIN_MILLISECONDS +
  1000 * (IMPORTED_AT_MOST_BYTES / IMPORT_COPIED_AT_LEAST_BYTES_A_SECOND);

export const MESSAGE_FINISHING_NOT_READY =
  "This device's recordings are not ready to be looked at yet. Try again in a moment.";
export const MESSAGE_FINISHING_NOT_ANSWERING =
  "This device's recordings did not answer. Try again.";
export const MESSAGE_FINISHING_ENDED =
  "What looks after this device's recordings stopped before it could answer. Try again.";

const SENTENCES: Readonly<Record<NoAnswerBecause, string>> = {
  notReady: MESSAGE_FINISHING_NOT_READY,
  notAnswering: MESSAGE_FINISHING_NOT_ANSWERING,
  ended: MESSAGE_FINISHING_ENDED,
};

export function createFinishingWatch(parts: FinishingWatchParts): FinishingWatch {
  const {
    whatTheCaptureHolds,
    recordingsChanged,
    log,
    vorbelsAddress,
    developmentRun,
    timers = realTimers,
    monotonicMilliseconds = () => performance.now(),
  } = parts;
  const joinsFailed = new Set<string>();
  const saidOnce = new Set<string>();
  /** The joins that the process that runs now has begun. */
  const joinsUnderWay = new Set<string>();
  const toldOfBytes = toldOfSendingOnTime(recordingsChanged, monotonicMilliseconds, timers);
  const sending = createToldFact();
  const runToComeBackFor = createToldFact();
  const readyListeners: (() => void)[] = [];
  let token: string | null = null;
  let ways: WaysTable | null = null;
  let isQuitting = false;
  let wasBroadcasting = false;

  const finishing = createSupervisedChild<FinishingsLine>({
    name: 'finishing',
    startTheProcess: parts.startTheProcess,
    ffmpegInWords: (ffmpeg) => `joining with ${ffmpeg}`,
    becameReady() {
      if (ways !== null) tell({ kind: 'ways', ways });
      tell({
        kind: 'setUp',
        token,
        vorbelsAddress,
        developmentRun,
        quitting: isQuitting,
        ...asTheMainProcessHasIt(),
      });
      stops.giveThemAll();
      for (const listener of readyListeners) listener();
    },
    heard,
    ended() {
      if (joinsUnderWay.size > 0) {
        for (const recording of joinsUnderWay) {
          joinsFailed.add(recording);
          log(
            `the finishing process ended while it was joining ${recording}: that join is not tried again until the app is next started`,
          );
        }
        joinsUnderWay.clear();
        recordingsChanged();
      }
      // A dead process comes back for nothing: the next one decides afresh what is left.
      sending.is(false);
      runToComeBackFor.is(false);
    },
    log,
    timers,
  });

  const stops = createStopsInHand({
    isReady: finishing.isReady,
    async give(recording, atClock) {
      const outcome = await pass({ call: 'vorbelsHasTheStop', recording, atClock });
      return { isAnswered: 'answer' in outcome, answer: plain(answerIn(outcome)) };
    },
    log,
    timers,
  });

  function heard(message: OtherMessage<MessageFromTheFinishing>): void {
    switch (message.kind) {
      case 'joinBegun':
        joinsUnderWay.add(message.recording);
        break;
      case 'joinEnded':
        joinsUnderWay.delete(message.recording);
        if (message.failed) joinsFailed.add(message.recording);
        break;
      case 'remembered': {
        const { remembered } = message;
        if (remembered.kind === 'joinFailed') joinsFailed.add(remembered.recording);
        else saidOnce.add(remembered.what);
        break;
      }
      case 'sending':
        sending.is(message.going);
        break;
      case 'runToComeBackFor':
        runToComeBackFor.is(message.owed);
        break;
      case 'recordingsChanged':
        toldOfBytes.changed(message.onlyTheBytesSent === true);
        break;
    }
  }

  function asTheMainProcessHasIt(): AsTheMainProcessHasIt {
    return {
      held: whatTheCaptureHolds(),
      joinsFailedSinceTheAppStarted: [...joinsFailed],
      saidSinceTheAppStarted: [...saidOnce],
    };
  }

  /**
   * The message is dropped while no process is ready: the next one hears all that it needs as it
   * becomes ready.
   */
  function tell(message: MessageToTheFinishing): void {
    finishing.tell(message, `the finishing process could not be told ${message.kind}`);
  }

  function pass(
    call: WhatTheFinishingIsAsked,
    within = CALL_ANSWERED_WITHIN_MILLISECONDS,
  ): Promise<Outcome<FinishingAnswer>> {
    return finishing.ask({ ...call, ...asTheMainProcessHasIt() }, within);
  }

  function run(because: RunAskedBecause): void {
    if (!isQuitting) tell({ kind: 'run', because, token, ...asTheMainProcessHasIt() });
  }

  return {
    start: finishing.start,
    ask: async (call) => plain(answerIn(await pass(call))),
    async recordings() {
      const answer = answerIn(await pass({ call: 'recordings' }));
      return answer.ok ? { ok: true, recordings: answer.recordings ?? [] } : refusal(answer);
    },
    async importRecording(council, file, atClock) {
      const call = { call: 'importRecording' as const, council, file, atClock };
      const answer = answerIn(await pass(call, IMPORT_ANSWERED_WITHIN_MILLISECONDS));
      if (!answer.ok) return refusal(answer);
      const { imported } = answer;
      if (!imported) return refusal({ message: MESSAGE_FINISHING_NOT_ANSWERING });
      return { ok: true, recording: imported.recording, refused: imported.refused };
    },
    async logToSupport() {
      const answer = answerIn(await pass({ call: 'logToSupport' }));
      if (!answer.ok) return refusal(answer);
      const { log } = answer;
      if (!log) return refusal({ message: MESSAGE_FINISHING_NOT_ANSWERING });
      return { ok: true, owedSince: log.owedSince, sentAt: log.sentAt };
    },
    vorbelsHasTheStop: stops.add,
    stopsWritten: stops.written,
    tokenChanged(now) {
      token = now;
      tell({ kind: 'token', token });
    },
    ways(table) {
      ways = table;
      tell({ kind: 'ways', ways });
    },
    heldChanged() {
      const held = whatTheCaptureHolds();
      tell({ kind: 'held', held });
      const isBroadcasting = countsAsBroadcasting(held);
      if (wasBroadcasting && !isBroadcasting) run('broadcastingEnded');
      wasBroadcasting = isBroadcasting;
    },
    run,
    cutAndRunAgain() {
      if (isQuitting) return;
      tell({ kind: 'cut', quitting: false });
      run('theComputerWoke');
    },
    quitting() {
      isQuitting = true;
      tell({ kind: 'cut', quitting: true });
    },
    quitGivenUp() {
      isQuitting = false;
      tell({ kind: 'quitGivenUp' });
    },
    onSendingChanged: sending.onChange,
    onRunToComeBackForChanged: runToComeBackFor.onChange,
    onReady: (listener) => void readyListeners.push(listener),
    end: finishing.end,
  };
}

function answerIn(outcome: Outcome<FinishingAnswer>): FinishingAnswer {
  return 'answer' in outcome ? outcome.answer : { ok: false, message: SENTENCES[outcome.noAnswer] };
}

function plain(answer: FinishingAnswer): PlainAnswer {
  return answer.ok ? { ok: true } : refusal(answer);
}

function refusal({ message }: { message: string }): Refusal {
  return { ok: false, message };
}

/** A fact, false at first, whose changes alone are told. */
function createToldFact() {
  const listeners: ((isSo: boolean) => void)[] = [];
  let isSo = false;
  return {
    isSo: () => isSo,
    is(now: boolean): void {
      if (now === isSo) return;
      isSo = now;
      for (const listener of listeners) listener(now);
    },
    onChange: (listener: (isSo: boolean) => void) => void listeners.push(listener),
  };
}
