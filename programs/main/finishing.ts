/**
 * The main process's share of a recording once its capture is done with it: the finishing process,
 * what it is told of the capture, the screens' requests about recordings, and what a wake of the
 * computer sets off.
 */
import { PUSHES } from '../../protocol/bridge.ts';
import { RUN_FOLDER_ARGUMENT, type CaptureStatus } from '../../protocol/captureProtocol.ts';
import { every, realTimers, type Timers } from '../../tools/timers.ts';
import type { CaptureWatch } from './children/captureWatch.ts';
import { createFinishWatch, type FinishWatch } from './children/finishWatch.ts';
import { letGoOfAQuestionLeftTwelveHours } from './children/questionLeftTwelveHours.ts';
import { answerRecordingRequests } from './requests/recordingRequests.ts';
import type {
  AnswerRequests,
  ApplicationLife,
  PowerMonitor,
  StartAChildProcess,
} from './runtime/desktopRuntime.ts';

export type Finishing = Pick<
  FinishWatch,
  | 'tokenChanged'
  | 'heldChanged'
  | 'ways'
  | 'onSendingChanged'
  | 'onRunToComeBackForChanged'
  | 'onReady'
  | 'stopsWritten'
  | 'quitGivenUp'
> & {
  /** Each status of the capture. */
  statusChanged(status: CaptureStatus): void;
  /** Once the application is ready. */
  start(
    answer: AnswerRequests,
    power: Pick<PowerMonitor, 'on'>,
    application: Pick<ApplicationLife, 'on'>,
  ): void;
  /** For a quit. */
  cutTheSend(): void;
};

export type FinishingParts = {
  readonly startAChildProcess: StartAChildProcess;
  readonly processFile: string;
  readonly runFolder: string;
  readonly ffmpegArguments: readonly string[];
  readonly captureWatch: CaptureWatch;
  readonly tellTheScreens: (channel: string, value: unknown) => void;
  readonly log: (line: string) => void;
  /** Of the vorbels that the main process itself talks to. */
  readonly vorbelsAddress: string;
  readonly developmentRun: boolean;
  /** Null when none was chosen. */
  readonly chooseAFile: () => Promise<string | null>;
  /** The calendar clock. */
  readonly clock?: () => number;
  readonly monotonicMilliseconds?: () => number;
  readonly timers?: Timers;
};

const FINISHING_PROCESS_NAME = 'Ondraval finishing';
const QUESTION_LOOKED_AT_EVERY_MILLISECONDS = 3_600_000;
const STATUSES_WATCHED_AFTER_A_WAKE = 10;

export function createFinishing(parts: FinishingParts): Finishing {
  const { runFolder, captureWatch, tellTheScreens, log, clock = Date.now } = parts;
  const { timers = realTimers } = parts;
  const watch = createFinishWatch({
    ...parts,
    startTheProcess: () =>
      parts.startAChildProcess(
        parts.processFile,
        [RUN_FOLDER_ARGUMENT + runFolder, ...parts.ffmpegArguments],
        FINISHING_PROCESS_NAME,
      ),
    whatTheCaptureHolds: captureWatch.held,
    recordingsChanged: () => tellTheScreens(PUSHES.onRecordingsChanged, null),
  });
  /** Until the look that a wake sets off, from the last wake. */
  let statusesLeft = 0;

  function lookAtTheQuestion(): void {
    void letGoOfAQuestionLeftTwelveHours({ runFolder, captureWatch, log, clock });
  }

  return {
    tokenChanged: watch.tokenChanged,
    heldChanged: watch.heldChanged,
    ways: watch.ways,
    onSendingChanged: watch.onSendingChanged,
    onRunToComeBackForChanged: watch.onRunToComeBackForChanged,
    onReady: watch.onReady,
    stopsWritten: watch.stopsWritten,
    cutTheSend: watch.quitting,
    quitGivenUp: watch.quitGivenUp,
    /** The capture learns of a wake later than this process, and until then says what was before it. */
    statusChanged({ phase }) {
      if (statusesLeft === 0 || phase === 'idle') return;
      statusesLeft -= 1;
      if ((phase === 'live' || phase === 'prepared') && statusesLeft > 0) return;
      statusesLeft = 0;
      lookAtTheQuestion();
    },
    start(answer, power, application) {
      answerRecordingRequests(answer, {
        ...parts,
        finishing: watch,
        clock,
      });
      const stopLooking = every(timers, QUESTION_LOOKED_AT_EVERY_MILLISECONDS, lookAtTheQuestion);
      power.on('resume', () => {
        tellTheScreens(PUSHES.onWaking, null);
        watch.cutAndRunAgain();
        statusesLeft = STATUSES_WATCHED_AFTER_A_WAKE;
      });
      application.on('willQuit', () => {
        stopLooking();
        watch.end();
      });
      watch.start();
    },
  };
}
