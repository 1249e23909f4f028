/** Takes in each status of the capture, and does what follows from its changes. */
import { captureJustWentIdle, type DeviceCaptureStatus } from '../../capture/deviceCapture.ts';
import { MESSAGE_COULD_NOT_STOP } from '../words/stopping.ts';
import type { StopToShow } from './broadcastMemory.ts';
import { isOursAnd, type Controller } from './controller.ts';
import { noteWhatWasRecorded, showNothingAfter } from './known/afterThePanel.ts';
import { expectItsEnd, noteWhetherAStopIsTaken } from './known/askedOfTheCapture.ts';
import { forgetTheResumes, letItBeDoneAgain, noteTheResume } from './known/decisions.ts';
import {
  hearTheStatus,
  theCaptureIsSilent,
  theCaptureMayBeStartedAgain,
} from './known/heardOfTheCapture.ts';
import { forgetTheLoss } from './known/loss.ts';
import { forgetTheNetworkCheck } from './known/networkChecked.ts';
import { notePause } from './known/pause.ts';
import { awaitThemAfterALoss, decideOnNoneOfThem } from './known/recordings.ts';
import { forgetWhenItStarted, noteWhetherListenersCanHear } from './known/row.ts';
import { showTheProblem, theProblemIsOver } from './known/steps.ts';
import { captureRefusalText } from './failures.ts';
import { readTheRowQuietly, unprepareIfPrepared } from './atVorbels/row.ts';
import { readTheRecordings } from './recordings/recordingsHere.ts';
import { keepToTheFormatItHas } from './steps/preparing.ts';
import { showTheStopLater } from './steps/stopping.ts';
import { whatIsStopped } from './steps/theCapture.ts';

const NOT_ANSWERING_AFTER_MILLISECONDS = 3000;
const MAY_BE_STARTED_AGAIN_AFTER_MILLISECONDS = 30_000;

export type StatusIntake = {
  /** The age is 0 for a status that was pushed. One that was asked for may be older. */
  take(status: DeviceCaptureStatus, ageMilliseconds: number): void;
  end(): void;
};

export function createStatusIntake(controller: Controller): StatusIntake {
  const { known, parts } = controller;
  let silence: (() => void)[] = [];

  /** The capture reports every second. When it falls silent, its last status can't be relied on. */
  function listenForSilence(ageMilliseconds: number): void {
    for (const cancel of silence) cancel();
    const { capture } = parts;
    const isBusy = capture?.sendsAStatusEverySecond === true && known.status.phase !== 'idle';
    if (!isBusy) return;
    const after = (limit: number, then: () => void) => {
      const left = limit - ageMilliseconds;
      if (left <= 0) then();
      else silence.push(parts.timers.after(left, () => (then(), controller.changed())));
    };
    silence = [];
    after(NOT_ANSWERING_AFTER_MILLISECONDS, () => theCaptureIsSilent(known));
    if (capture.startTheCaptureAgain === undefined) return;
    after(MAY_BE_STARTED_AGAIN_AFTER_MILLISECONDS, () => theCaptureMayBeStartedAgain(known));
  }

  return {
    take(status, ageMilliseconds) {
      if (known.ended) return;
      const before = known.status;
      const isTheFirst = known.firstStatus === null;
      hearTheStatus(known, status);
      listenForSilence(ageMilliseconds);
      known.asked.waiter?.take(status);

      if (status.phase === 'prepared') whilePrepared(controller);
      if (status.phase === 'live' && before.phase !== 'live') wentLive(controller, isTheFirst);
      else if (status.phase === 'live' && status.paused && !before.paused) wentPaused(controller);
      const isResumed = status.phase === 'resuming' || status.phase === 'recordingOnly';
      if (isResumed && before.phase !== status.phase) beganToResume(controller, before);
      if (status.phase !== 'resuming') forgetTheLoss(known.lost);
      if (before.phase === 'idle' && status.phase !== 'idle') beganToBeBusy(controller);
      if (status.phase === 'idle') {
        noteWhetherAStopIsTaken(known.asked, false);
        if (before.phase !== 'idle') wentIdle(controller, before);
        else if (captureJustWentIdle(before, status)) void readTheRecordings(controller);
      }
      controller.changed();
    },
    end() {
      for (const cancel of silence) cancel();
    },
  };
}

function whilePrepared(controller: Controller): void {
  forgetWhenItStarted(controller.known.row);
  keepToTheFormatItHas(controller);
}

function wentLive(controller: Controller, isTheFirstStatus: boolean): void {
  const { known, parts } = controller;
  const { paused, meetingId, recording } = known.status;
  showTheProblem(known.steps, null);
  if (paused && !isTheFirstStatus) notePause(known.pause, { wentLivePaused: meetingId });
  if (recording === null) return;
  forgetTheResumes(known.decisions, recording);
  parts.memory.sessionCheckedFor.delete(recording);
}

/** A browser pauses by itself after it was in the background for long, and vorbels must be told. */
function wentPaused({ known }: Controller): void {
  if (known.steps.now?.name === 'pausing') return;
  notePause(known.pause, { notSeen: true, pressedHere: false });
}

function beganToResume(controller: Controller, before: DeviceCaptureStatus): void {
  const { recording } = controller.known.status;
  // If the broadcast is lost again, it must be carried on again.
  if (before.phase === 'live') letItBeDoneAgain(controller.known.decisions);
  if (recording !== null) noteTheResume(controller.known.decisions, recording);
}

function beganToBeBusy(controller: Controller): void {
  showNothingAfter(controller.known.after);
  forgetTheNetworkCheck(controller.known.network);
  decideOnNoneOfThem(controller.known.recordings);
  void readTheRecordings(controller);
}

function wentIdle(controller: Controller, before: DeviceCaptureStatus): void {
  const { known, parts } = controller;
  const { ended, recordedSeconds } = known.status;
  if (ended !== null && before.recording !== null) {
    noteWhatWasRecorded(known.after, before.recording, recordedSeconds || before.recordedSeconds);
  }
  const { stopAsked } = parts.memory;
  parts.memory.stopAsked = null;
  const wasOnAir =
    isOursAnd(controller, before, 'live') || isOursAnd(controller, before, 'resuming');
  if (wasOnAir && ended === null && stopAsked === null) awaitThemAfterALoss(known.recordings);
  const isAStop = ended === 'stopped' && stopAsked !== null && isOf(stopAsked, before);
  // Even a capture that was lost before it could answer the Stop must not carry the meeting on.
  if (before.recording !== null && (isAStop || stopAsked?.isWaitedFor)) {
    parts.memory.stoppedHere.add(before.recording);
  }
  // A Cancel may come just after the capture went live.
  const isWaitedFor = known.asked.endExpected && known.steps.now?.name !== 'cancelling';
  if (isAStop && !isWaitedFor && before.phase !== 'prepared') {
    showTheStopLater(controller, whatIsStopped(controller, before));
  } else if (!known.asked.endExpected) {
    if (isAStop) theProblemIsOver(known.steps, MESSAGE_COULD_NOT_STOP);
    else showTheProblem(known.steps, captureRefusalText(ended));
    noteWhetherListenersCanHear(known.row, true);
    if (isOursAnd(controller, before, 'prepared') && known.steps.now === null) {
      unprepareIfPrepared(controller, before.meetingId).catch(() => {});
    }
    readTheRowQuietly(controller);
  }
  expectItsEnd(known.asked, false);
  void readTheRecordings(controller);
}

/** The meeting may have been prepared between the press of Stop and the capture's end. */
function isOf(stopped: StopToShow, ended: DeviceCaptureStatus): boolean {
  if (stopped.phase === 'idle') return ended.phase === 'prepared';
  return stopped.council === ended.council && stopped.meetingId === ended.meetingId;
}
