/**
 * Pausing and resuming, on this device and at vorbels. The two can disagree. A line then tells the
 * officer what is true, and vorbels is told again until it knows.
 */
import {
  isLiveFor,
  isStreamingOrPaused,
  type ControlRow,
} from '../../../../protocol/controlRow.ts';
import {
  isSessionLost,
  MEETING_NOT_KNOWN_CHOOSE_AGAIN_TEXT,
  SOMETHING_UNEXPECTED_TEXT,
} from '../../../vorbels/client/vorbelsError.ts';
import {
  MESSAGE_DID_NOT_PAUSE,
  MESSAGE_PAUSE_ANOTHER_MEETING,
  MESSAGE_PAUSE_BEGUN_AGAIN,
  MESSAGE_PAUSE_NO_LONGER_LIVE,
  MESSAGE_PAUSE_NOT_TOLD,
  MESSAGE_STARTED_AGAIN_AS_NEW,
  MESSAGE_STILL_PAUSED,
} from '../../words/pausing.ts';
import { isOursAnd, type Controller } from '../controller.ts';
import { forgetThePause, notePause } from '../known/pause.ts';
import { noteWhetherListenersCanHear } from '../known/row.ts';
import type { StepUnderWay } from '../known/steps.ts';
import { isMeetingNotKnown } from '../failures.ts';
import { forgetTheFirstStart } from '../atVorbels/firstStart.ts';
import { hasBegunSince, readTheRow } from '../atVorbels/row.ts';
import { inStep, isAStepOver, runStep, betweenSteps } from './steps.ts';
import { withWaiter } from './theCapture.ts';
import { whileSo, type Watch } from '../../../kit/state/watches.ts';

const TOLD_AGAIN_AFTER_MILLISECONDS = 5000;

const PAUSED_WITHIN_MILLISECONDS = 3000;

export function pause(controller: Controller): Promise<void> {
  const { known, parts } = controller;
  const { capture } = parts;
  if (capture === null || !isOursAnd(controller, known.status, 'live')) return Promise.resolve();
  return runStep(controller, 'pausing', async (step) => {
    const { meetingId } = known.status;
    notePause(known.pause, { line: null, resumeOffered: true, notSeen: false, pressedHere: true });
    parts.memory.sessionCheckedForThePauseOf = null;
    const isPaused = await withWaiter(
      controller,
      ({ paused }) => paused,
      async (waiter) => {
        try {
          await inStep(controller, step, capture.pause());
        } catch (failure) {
          if (isAStepOver(failure)) throw failure;
          notePause(known.pause, { line: refusalFor(controller, failure, MESSAGE_DID_NOT_PAUSE) });
          return false;
        }
        if (known.status.paused) return true;
        const shown = waiter.within(PAUSED_WITHIN_MILLISECONDS);
        const status = await inStep(controller, step, shown);
        if (status === null) notePause(known.pause, { line: MESSAGE_DID_NOT_PAUSE });
        return status !== null;
      },
    );
    if (isPaused) await tellOfThePause(controller, step, meetingId);
    else notePause(known.pause, { notSeen: true });
  });
}

/** Tells vorbels of a pause that it doesn't know about, for whatever reason. */
function tellVorbelsOfThePause(
  controller: Controller,
  how: { quiet: boolean; meetingId?: number },
): Promise<void> {
  const { known } = controller;
  return runStep(
    controller,
    'pausing',
    async (step) => {
      const { paused, meetingId } = known.status;
      const isStillPaused = paused && isOursAnd(controller, known.status, 'live');
      if (!isStillPaused || isResumePressed(controller) || known.asked.stopTaken) return;
      if (how.meetingId !== undefined && how.meetingId !== meetingId) return;
      await tellOfThePause(controller, step, meetingId);
    },
    { quiet: how.quiet },
  );
}

export function watchesOfThePause(controller: Controller): Watch[] {
  const { known, parts } = controller;
  const { pause } = known;
  const isPaused = () => known.status.paused && isOursAnd(controller, known.status, 'live');
  return [
    {
      // After the page is loaded again, vorbels may not know of the pause. A meeting that is only
      // prepared is left alone, as another device may have taken it live.
      key: () => whileSo(known.firstStatus !== null && known.row.taken > 0),
      begin() {
        const { firstStatus, status } = known;
        const row = known.row.now;
        const isLive = row !== null && isLiveFor(row, status.meetingId);
        const wasPaused = firstStatus?.phase === 'live' && firstStatus.paused;
        if (wasPaused && isPaused() && isLive && row.action === 'streaming') {
          void tellVorbelsOfThePause(controller, { quiet: false });
        }
      },
    },
    {
      key: () => whileSo(!isOursAnd(controller, known.status, 'live')),
      begin: () => forgetThePause(pause),
    },
    {
      key: () => betweenSteps(controller, pause.toTell && isPaused()),
      begin: () =>
        parts.timers.after(
          TOLD_AGAIN_AFTER_MILLISECONDS,
          () => void tellVorbelsOfThePause(controller, { quiet: true }),
        ),
    },
    {
      // The capture has paused by itself, or after it had refused to or was slow.
      key: () => betweenSteps(controller, pause.notSeen && isPaused()),
      begin() {
        notePause(pause, { notSeen: false, line: null });
        void tellVorbelsOfThePause(controller, { quiet: false });
      },
    },
    {
      // The capture refused to end the pause or was slow, but has ended it after all.
      key: () => betweenSteps(controller, pause.onceEnded !== null && !known.status.paused),
      begin: () => notePause(pause, { ...pause.onceEnded, onceEnded: null }),
    },
    {
      key: () => betweenSteps(controller, pause.wentLivePaused !== null),
      begin() {
        const meetingId = pause.wentLivePaused ?? 0;
        notePause(pause, { wentLivePaused: null });
        void tellVorbelsOfThePause(controller, { quiet: true, meetingId });
      },
    },
  ];
}

export function endThePause(controller: Controller): Promise<void> {
  const { known, parts } = controller;
  const { capture, vorbels } = parts;
  if (capture === null || !isOursAnd(controller, known.status, 'live')) return Promise.resolve();
  return runStep(controller, 'endingThePause', async (step) => {
    notePause(known.pause, { toTell: false, pressedHere: true });
    const { meetingId } = known.status;
    const row = await stillPausedUnless(controller, step, async () => {
      const row = await inStep(controller, step, readTheRow(controller));
      if (row.action !== 'paused' || !isLiveFor(row, meetingId)) return row;
      const answer = vorbels.resumeMeeting(meetingId);
      const { said, reachesListeners } = await inStep(controller, step, answer);
      const startedAgain = said === 'startedAgain';
      if (startedAgain) {
        noteWhetherListenersCanHear(known.row, reachesListeners);
        forgetTheFirstStart(controller);
      }
      await theCaptureEndsThePause(controller, step, startedAgain);
      return null;
    });
    if (row === null) return;
    if (isLiveFor(row, meetingId)) await theCaptureEndsThePause(controller, step, false);
    else sayThatItIsNotLive(controller, row);
  });
}

/** Tells vorbels, and notes whether it must be told again. */
async function tellOfThePause(
  controller: Controller,
  step: StepUnderWay,
  meetingId: number,
): Promise<void> {
  const { memory } = controller.parts;
  try {
    await tellItOnce(controller, step, meetingId);
    notePause(controller.known.pause, { toTell: false });
  } catch (failure) {
    if (isAStepOver(failure)) throw failure;
    // The check of the session loads the page again, which tells vorbels of the pause at once.
    if (isSessionLost(failure) && memory.sessionCheckedForThePauseOf !== meetingId) {
      memory.sessionCheckedForThePauseOf = meetingId;
      throw failure;
    }
    notePause(controller.known.pause, {
      toTell: !isMeetingNotKnown(failure) && !isResumePressed(controller),
      line: isMeetingNotKnown(failure)
        ? MEETING_NOT_KNOWN_CHOOSE_AGAIN_TEXT
        : whatWasLastKnown(controller),
    });
  }
}

/** After a failed Resume, vorbels may already know of the pause. */
function whatWasLastKnown({ known }: Controller): string | null {
  return known.row.now?.action === 'paused' ? known.pause.line : MESSAGE_PAUSE_NOT_TOLD;
}

async function tellItOnce(
  controller: Controller,
  step: StepUnderWay,
  meetingId: number,
): Promise<void> {
  const { parts } = controller;
  const row = await inStep(controller, step, readTheRow(controller));
  if (isResumePressed(controller)) return;
  if (!isLiveFor(row, meetingId)) {
    sayThatItIsNotLive(controller, row);
    return;
  }
  if (row.action !== 'paused') {
    if (await inStep(controller, step, isBegunAgain(controller, row))) {
      notePause(controller.known.pause, { line: MESSAGE_PAUSE_BEGUN_AGAIN });
      return;
    }
    const { said } = await inStep(controller, step, parts.vorbels.pauseMeeting(meetingId));
    if (said !== 'paused') {
      notePause(controller.known.pause, {
        resumeOffered: false,
        line: MESSAGE_PAUSE_NO_LONGER_LIVE,
      });
      return;
    }
  }
  // The officer who pressed Resume must still be able to read that it failed.
  if (controller.known.pause.line !== MESSAGE_STILL_PAUSED)
    notePause(controller.known.pause, { line: null });
}

/**
 * While this device was away, somebody may have taken the meeting on air again from another one.
 * Telling vorbels of the pause would then silence that. After a press here, the new start may be
 * that of a Resume whose answer was lost.
 */
async function isBegunAgain(controller: Controller, row: ControlRow): Promise<boolean> {
  const { known, parts } = controller;
  if (known.pause.pressedHere) return false;
  return hasBegunSince(controller, row, parts.now() - known.status.pausedForSeconds * 1000);
}

function sayThatItIsNotLive(controller: Controller, row: ControlRow): void {
  notePause(controller.known.pause, {
    resumeOffered: false,
    line: isStreamingOrPaused(row) ? MESSAGE_PAUSE_ANOTHER_MEETING : MESSAGE_PAUSE_NO_LONGER_LIVE,
  });
}

/** Gives null when everything is done, or when a line already says why the pause goes on. */
async function stillPausedUnless(
  controller: Controller,
  step: StepUnderWay,
  work: () => Promise<ControlRow | null>,
): Promise<ControlRow | null> {
  try {
    return await work();
  } catch (failure) {
    if (isAStepOver(failure) || step.interrupted || isSessionLost(failure)) throw failure;
    const isNotKnown = isMeetingNotKnown(failure);
    notePause(controller.known.pause, {
      line: isNotKnown ? MEETING_NOT_KNOWN_CHOOSE_AGAIN_TEXT : MESSAGE_STILL_PAUSED,
      // vorbels may never have been told of the pause, or may have accepted the Resume. Telling it
      // again makes the player show the truth.
      toTell: !isNotKnown,
    });
    return null;
  }
}

async function theCaptureEndsThePause(
  controller: Controller,
  step: StepUnderWay,
  startedAgain: boolean,
): Promise<void> {
  const { parts } = controller;
  if (step.interrupted) return;
  const ended = { line: startedAgain ? MESSAGE_STARTED_AGAIN_AS_NEW : null };
  try {
    await parts.capture?.endThePause(startedAgain);
    notePause(controller.known.pause, { ...ended, onceEnded: null });
  } catch (failure) {
    const line = refusalFor(controller, failure, SOMETHING_UNEXPECTED_TEXT);
    notePause(controller.known.pause, { line, onceEnded: ended });
  }
}

/** Uses the capture's own words if they are meant for the officer. */
function refusalFor({ parts }: Controller, failure: unknown, otherwise: string): string {
  const said = failure instanceof Error ? failure.message : '';
  return (parts.capture?.refusalsAreForTheOfficer && said) || otherwise;
}

/** The pause is about to end, so vorbels need not be told of it any more. */
function isResumePressed({ known }: Controller): boolean {
  return known.steps.pressed?.name === 'endingThePause';
}
