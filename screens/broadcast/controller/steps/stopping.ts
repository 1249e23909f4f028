/**
 * Stops a broadcast: first the sound, at once, then the meeting at vorbels. Both are then asked to
 * confirm it.
 */
import type { CapturePhase, StopAskedFrom } from '../../../../protocol/captureProtocol.ts';
import { isStreamingOrPaused, liveMeetingId } from '../../../../protocol/controlRow.ts';
import { isSessionLost } from '../../../vorbels/client/vorbelsError.ts';
import { MESSAGE_STARTED_AGAIN, MESSAGE_STARTED_AGAIN_PREPARE } from '../../words/afterALoss.ts';
import { MESSAGE_BROADCAST_WITHOUT_MEETING } from '../../words/stopping.ts';
import { expectItsEnd, noteWhetherAStopIsTaken } from '../known/askedOfTheCapture.ts';
import { notePause } from '../known/pause.ts';
import { noteWhetherListenersCanHear } from '../known/row.ts';
import { interruptTheStep, letThePressWait } from '../known/steps.ts';
import { showTheStopped, watchForAStopToldLater } from './afterTheStop.ts';
import { ignoringFailure, isOurs, isOursAnd, type Controller } from '../controller.ts';
import type { StopToShow } from '../broadcastMemory.ts';
import type { BroadcastStep } from '../controllerState.ts';
import { recordingStoppedHereFor } from '../decisions/decideOnTheRecordings.ts';
import { OfficerRefusal, refusedInWords, StopNotToldError } from '../failures.ts';
import { oweTheStop, theStopOwed } from '../owedStop.ts';
import {
  readTheRow,
  stopAtVorbels,
  stopAtVorbelsIfLive,
  tellVorbelsHasTheStop,
  unprepareIfPrepared,
} from '../atVorbels/row.ts';
import { endThePrepared, unprepareNowOrLater } from './preparing.ts';
import { runStep, stopBesidesTheStep, betweenSteps } from './steps.ts';
import { stopTheCapture, theStopIsTaken, whatIsStopped } from './theCapture.ts';
import { whileSo, type Watch } from '../../../kit/state/watches.ts';

const STOP_PRESSED_FOR_MILLISECONDS = 3000;
const TOLD_AGAIN_AFTER_MILLISECONDS = 10_000;
/** No answer is waited for longer. */
const AN_ORDER_TAKES_AT_MOST_MILLISECONDS = 20_000;

const A_STOP_MAY_INTERRUPT: readonly BroadcastStep[] = [
  'carryingOn',
  'starting',
  'pausing',
  'endingThePause',
];

export async function stop(controller: Controller, leaveOutTheUnconfirmed: boolean): Promise<void> {
  const { known, parts } = controller;
  const step = known.steps.now;
  if (known.asked.stopTaken || step?.stopping || known.status.phase === 'idle') return;
  notePause(known.pause, { toTell: false });
  const stopped = whatIsStopped(controller, known.status);
  const how = { leaveOutTheUnconfirmed, askedFrom: stopAskedFrom(controller) };
  const stopAndShow = async () => {
    await stopTheCapture(controller, how);
    theStopIsTaken(controller);
    await showTheStop(controller, stopped);
  };

  if (step !== null && stopped.phase === 'recordingOnly') {
    await stopBesidesTheStep(controller, step, stopAndShow);
    // The application may be waiting for this before it quits.
    ignoringFailure(parts.capture?.stopFinished?.());
    return;
  }
  if (step !== null && !step.quiet && !A_STOP_MAY_INTERRUPT.includes(step.name)) return;
  oweTheStop(parts.memory, stopped);
  if (step === null) {
    await runStep(controller, 'stopping', stopAndShow);
    return;
  }
  await stopBesidesTheStep(controller, step, async () => {
    await stopTheCapture(controller, how);
    interruptTheStep(known.steps, step);
    notePause(known.pause, { toTell: false });
    theStopIsTaken(controller);
    showTheStopLater(controller, stopped);
  });
}

export function watchesForAStop(controller: Controller): Watch[] {
  const { known, parts } = controller;
  const isOurs = (phase: CapturePhase) => isOursAnd(controller, known.status, phase);
  const stopNow = () => void stop(controller, false);
  return [
    {
      // A Stop can come from elsewhere, for example when the application is to quit. The meeting
      // must then not go on air first.
      key: () =>
        whileSo(
          known.given.stopAsked.asked && known.steps.now?.name === 'starting' && isOurs('prepared'),
        ),
      begin: stopNow,
    },
    {
      // The person who pressed Stop may have signed out or loaded the page again, and vorbels must
      // still be told.
      key: () =>
        betweenSteps(
          controller,
          isOurs('live') && known.status.toSendAfterTheStopSeconds !== undefined,
        ),
      begin: stopNow,
    },
    {
      // On a computer or a tablet, the stop is told when the recording is finished. A browser has
      // only this page.
      key: () =>
        betweenSteps(
          controller,
          parts.capture?.relayHoldsTheCredential === true &&
            known.status.phase === 'idle' &&
            theStopOwed(controller) !== null,
        ),
      begin: () =>
        parts.timers.after(
          TOLD_AGAIN_AFTER_MILLISECONDS,
          () => void tellOfTheStopAgain(controller),
        ),
    },
    watchForAStopToldLater(controller),
    {
      key: () => whileSo(known.asked.stopTaken),
      begin: () =>
        parts.timers.after(STOP_PRESSED_FOR_MILLISECONDS, () => {
          noteWhetherAStopIsTaken(known.asked, false);
          controller.changed();
        }),
    },
  ];
}

/** This waits until no step runs, as a Stop can interrupt one, or be obeyed late during another. */
export function showTheStopLater(controller: Controller, stopped: StopToShow): void {
  const { steps } = controller.known;
  // A Go live or a Resume on its way to vorbels can begin the broadcast after the Stop.
  const orderTakes = steps.now === null ? 0 : AN_ORDER_TAKES_AT_MOST_MILLISECONDS;
  const pressedAt = stopped.pressedAt + orderTakes;
  const show = () => showTheStop(controller, { ...stopped, pressedAt });
  letThePressWait(steps, { name: 'stopping', begin: () => runStep(controller, 'stopping', show) });
}

function tellOfTheStopAgain(controller: Controller): Promise<void> {
  return runStep(
    controller,
    'stopping',
    async () => {
      const owed = theStopOwed(controller);
      if (owed === null) return;
      try {
        await stopAtVorbelsIfLive(controller, owed.meetingId, owed.pressedAt);
      } catch (failure) {
        if (failure instanceof StopNotToldError && isSessionLost(failure.cause)) throw failure;
      }
    },
    { quiet: true },
  );
}

/** Stops a broadcast of this council that another device makes. */
export function stopElsewhere(controller: Controller): Promise<void> {
  const { known, parts } = controller;
  const { council, memory } = parts;
  return runStep(controller, 'stoppingElsewhere', async () => {
    const row = await readTheRow(controller);
    if (!isStreamingOrPaused(row)) return;
    const meetingId = liveMeetingId(row);
    if (meetingId === null) throw new OfficerRefusal(MESSAGE_BROADCAST_WITHOUT_MEETING);
    await stopAtVorbels(controller, meetingId);
    const { stoppedHere } = memory;
    const here = recordingStoppedHereFor(known.recordings.list, council, meetingId, stoppedHere);
    tellVorbelsHasTheStop(controller, here?.id ?? null);
  });
}

/** Used when the sound will come from another system. vorbels keeps the meeting prepared. */
export async function endTheCaptureKeepingItPrepared(controller: Controller): Promise<boolean> {
  let isStopped = false;
  await runStep(controller, 'handingOver', async () => {
    if (controller.known.status.phase !== 'prepared') return;
    await endThePrepared(controller);
    isStopped = true;
  });
  return isStopped;
}

export function startTheCaptureAgain(controller: Controller): Promise<void> {
  const { known, parts } = controller;
  const { capture } = parts;
  if (capture?.startTheCaptureAgain === undefined) return Promise.resolve();
  return runStep(controller, 'startingAgain', async () => {
    const { phase, meetingId, council } = known.status;
    if (phase === 'idle') return;
    expectItsEnd(known.asked, true);
    try {
      await refusedInWords(capture.startTheCaptureAgain?.() ?? Promise.resolve());
    } catch (failure) {
      expectItsEnd(known.asked, false);
      throw failure;
    }
    if (phase !== 'prepared') throw new OfficerRefusal(MESSAGE_STARTED_AGAIN);
    if (council === parts.council) await unprepareIfPrepared(controller, meetingId).catch(() => {});
    throw new OfficerRefusal(MESSAGE_STARTED_AGAIN_PREPARE);
  });
}

function stopAskedFrom(controller: Controller): StopAskedFrom {
  if (!isOurs(controller)) return 'anotherCouncil';
  return controller.known.given.stopAsked.asked ? 'notification' : 'broadcastPage';
}

async function showTheStop(controller: Controller, stopped: StopToShow): Promise<void> {
  const { parts } = controller;
  noteWhetherListenersCanHear(controller.known.row, true);
  if (stopped.council !== parts.council) return;
  if (stopped.phase === 'recordingOnly') {
    showTheStopped(controller, { ...stopped, recordedOnly: true });
    return;
  }
  let wasLive: boolean;
  try {
    wasLive = await stopAtVorbelsIfLive(controller, stopped.meetingId, stopped.pressedAt);
  } catch (failure) {
    const isSignedOut = failure instanceof StopNotToldError && isSessionLost(failure.cause);
    if (!isSignedOut) showTheStopped(controller, { ...stopped, stopTaken: 'notConfirmed' });
    throw failure;
  }
  if (wasLive) {
    tellVorbelsHasTheStop(controller, stopped.recording);
  } else if (stopped.phase === 'prepared') {
    // The meeting may not have started at vorbels either.
    await unprepareNowOrLater(controller, stopped.meetingId);
    return;
  }
  showTheStopped(controller, { ...stopped, stopTaken: 'confirmed' });
}
