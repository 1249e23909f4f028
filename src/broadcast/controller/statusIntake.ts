/** Takes in each status of the capture's, and what its changes mean for everything else. */
import {
  DEFAULT_CAPTURE_FORMAT,
  captureJustWentIdle,
  formatChoiceFor,
  type DeviceCaptureStatus,
} from '../../capture/deviceCapture.ts';
import { MESSAGE_COULD_NOT_STOP } from '../words/stopping.ts';
import type { StopToShow } from './broadcastMemory.ts';
import { isOursAnd, type Controller } from './controller.ts';
import { captureRefusalText } from './failures.ts';
import { readTheRecordings, readTheRowQuietly, unprepareIfPrepared } from './reading.ts';
import { whatIsStopped } from './steps/theCapture.ts';

const NOT_ANSWERING_AFTER_MILLISECONDS = 3000;
const MAY_BE_STARTED_AGAIN_AFTER_MILLISECONDS = 30_000;
/** A recording that keeps being cut short is no longer carried on by itself. */
const CARRIED_ON_BY_ITSELF_AT_MOST = 2;

export type StatusIntake = {
  /** The age is that of a status which was asked for; one that is pushed has none. */
  take(status: DeviceCaptureStatus, ageMilliseconds: number): void;
  end(): void;
};

export function createStatusIntake(controller: Controller): StatusIntake {
  const { held, parts } = controller;
  let silence: (() => void)[] = [];

  /** A capture that tells its status every second, and doesn't, can't be relied on. */
  function listenForSilence(ageMilliseconds: number): void {
    for (const cancel of silence) cancel();
    const { capture } = parts;
    const isBusy = capture?.sendsAStatusEverySecond === true && held.status.phase !== 'idle';
    held.notAnswering = false;
    held.mayBeStartedAgain = false;
    if (!isBusy) return;
    const after = (limit: number, then: () => void) => {
      const left = limit - ageMilliseconds;
      if (left <= 0) then();
      else silence.push(parts.timers.after(left, () => (then(), controller.changed())));
    };
    silence = [];
    after(NOT_ANSWERING_AFTER_MILLISECONDS, () => void (held.notAnswering = true));
    if (capture.startTheCaptureAgain === undefined) return;
    after(MAY_BE_STARTED_AGAIN_AFTER_MILLISECONDS, () => void (held.mayBeStartedAgain = true));
  }

  return {
    take(status, ageMilliseconds) {
      if (held.ended) return;
      const before = held.status;
      held.status = status;
      const isTheFirst = held.firstStatus === null;
      held.firstStatus ??= status;
      listenForSilence(ageMilliseconds);
      held.waiter?.take(status);

      if (status.phase === 'prepared') isPrepared(controller);
      if (status.phase === 'live' && before.phase !== 'live') wentLive(controller, isTheFirst);
      const isResumed = status.phase === 'resuming' || status.phase === 'recordingOnly';
      if (isResumed && before.phase !== status.phase) wasResumed(controller, before);
      if (status.phase !== 'resuming') {
        held.carryOnAgain = false;
        held.checkTheQuestionAgain = false;
      }
      if (before.phase === 'idle' && status.phase !== 'idle') beganToBeBusy(controller);
      if (status.phase === 'idle') {
        held.stopPressed = false;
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

function isPrepared({ held }: Controller): void {
  held.startedAtVorbelsMs = null;
  if (formatChoiceFor(held.status) === 'monoAt64Only') held.format = DEFAULT_CAPTURE_FORMAT;
}

function wentLive({ held, parts }: Controller, isTheFirstStatus: boolean): void {
  const { paused, meetingId, recording } = held.status;
  held.problem = null;
  if (paused && !isTheFirstStatus) held.wentLivePaused = meetingId;
  if (recording === null) return;
  held.alreadyTried.delete(recording);
  held.timesResumed.delete(recording);
  parts.memory.sessionCheckedFor.delete(recording);
}

function wasResumed({ held }: Controller, before: DeviceCaptureStatus): void {
  const { recording } = held.status;
  // Lost a second time, it is carried on a second time.
  if (before.phase === 'live') held.lastDecisionDone = '';
  if (recording === null) return;
  const times = (held.timesResumed.get(recording) ?? 0) + 1;
  held.timesResumed.set(recording, times);
  if (times <= CARRIED_ON_BY_ITSELF_AT_MOST) held.alreadyTried.delete(recording);
  held.decisionsAsked += 1;
}

function beganToBeBusy(controller: Controller): void {
  const { held } = controller;
  held.after = null;
  held.networkCheck = null;
  held.networkCheckProblem = null;
  held.recordingsToDecideOn = null;
  held.unfinishedSeen = new Set();
  void readTheRecordings(controller);
}

function wentIdle(controller: Controller, before: DeviceCaptureStatus): void {
  const { held, parts } = controller;
  const { ended, recordedSeconds } = held.status;
  if (ended !== null && before.recording !== null) {
    noteWhatWasRecorded(controller, before.recording, recordedSeconds || before.recordedSeconds);
  }
  const { stopAsked } = parts.memory;
  parts.memory.stopAsked = null;
  const isAStop = ended === 'stopped' && stopAsked !== null && isOf(stopAsked, before);
  // A Cancel may come just after the capture went live.
  const isWaitedFor = held.stopExpected && held.step?.name !== 'cancelling';
  if (isAStop && !isWaitedFor && before.phase !== 'prepared') {
    if (before.recording !== null) parts.memory.stoppedHere.add(before.recording);
    held.stopAfterTheStep = whatIsStopped(before);
  } else if (!held.stopExpected) {
    if (!isAStop) held.problem = captureRefusalText(ended);
    else if (held.problem === MESSAGE_COULD_NOT_STOP) held.problem = null;
    held.listenersCannotHear = false;
    if (isOursAnd(controller, before, 'prepared') && held.step === null) {
      unprepareIfPrepared(controller, before.meetingId).catch(() => {});
    }
    readTheRowQuietly(controller);
  }
  held.stopExpected = false;
  void readTheRecordings(controller);
}

/** What was only about to be got ready may have been so by the time of the Stop. */
function isOf(stopped: StopToShow, ended: DeviceCaptureStatus): boolean {
  if (stopped.phase === 'idle') return ended.phase === 'prepared';
  return stopped.council === ended.council && stopped.meetingId === ended.meetingId;
}

function noteWhatWasRecorded({ held }: Controller, recording: string, seconds: number): void {
  held.recordedSeconds.set(recording, seconds);
  const { after } = held;
  if (after?.shows !== 'stopped' || after.stopped.recording !== recording) return;
  const stopped = { ...after.stopped, recordedSeconds: after.stopped.recordedSeconds ?? seconds };
  held.after = { shows: 'stopped', stopped };
}
