/** Carries a lost broadcast on or ends it, as the decisions and the officer's answers ask for. */
import type { AnswerWanted } from '../../../../protocol/captureProtocol.ts';
import type { OverBecause, Recording } from '../../../../protocol/finishProtocol.ts';
import type { DeviceCapture, DeviceCaptureStatus } from '../../../capture/deviceCapture.ts';
import { isLiveFor } from '../../../../protocol/controlRow.ts';
import type { WhereToPublish } from '../../../vorbels/broadcasts/whereToPublish.ts';
import { isSessionLost } from '../../../vorbels/client/vorbelsError.ts';
import {
  MESSAGE_NOT_CARRIED_ON_NOT_ANSWERING,
  MESSAGE_NOT_CARRIED_ON_PAUSED,
  MESSAGE_NOT_CARRIED_ON_SENDING_NOTHING,
  MESSAGE_SIGN_IN_CANNOT_CARRY_ON,
  notCarriedOnText,
} from '../../words/afterALoss.ts';
import { MESSAGE_TOO_LONG_TO_GET_READY } from '../../words/steps.ts';
import { MESSAGE_COULD_NOT_STOP } from '../../words/stopping.ts';
import { millisecondsLeftOfTheWait } from '../broadcastMemory.ts';
import { mayHaveGoneOnSince, questionFromTheDecision } from '../decisions/captureQuestion.ts';
import { expectItsEnd } from '../known/askedOfTheCapture.ts';
import {
  decideAgain,
  forgetTheTry,
  letItBeDoneAgain,
  noteThatItIsNotFinished,
  noteTheCarryOn,
  noteTheTry,
} from '../known/decisions.ts';
import { carryOnAgainLater, checkTheQuestionAgainLater } from '../known/loss.ts';
import { showTheProblem, type StepUnderWay } from '../known/steps.ts';
import { readTheRecordings } from '../recordings/recordingsHere.ts';
import { ignoringFailure, isOursAnd, type Controller } from '../controller.ts';
import {
  asAnOfficerRefusal,
  asTheFailure,
  captureRefusalText,
  isTroubleAtVorbels,
  OfficerRefusal,
  refusedInWords,
} from '../failures.ts';
import { CAPTURE_ANSWERS_WITHIN_MILLISECONDS, publishTo } from './preparing.ts';
import { readTheRow, stopAtVorbelsIfLive, tellVorbelsHasTheStop } from '../atVorbels/row.ts';
import { endQuietly, inStep, isAStepOver, runStep, betweenSteps } from './steps.ts';
import { becomesIdle, isBusyOrHasEnded, withWaiter } from './theCapture.ts';
import { whileSo, type Watch } from '../../../kit/state/watches.ts';

const TRIED_AGAIN_AFTER_MILLISECONDS = 5000;

export type HowToCarryOn = {
  quiet?: boolean;
  /** True when the officer has just said that the meeting is still going on. */
  isAnswered?: boolean;
};

/** `recording` is null for the one that the capture is already resuming. */
export function carryOnTheBroadcast(
  controller: Controller,
  recording: Recording | null,
  { quiet = false, isAnswered = false }: HowToCarryOn = {},
): Promise<void> {
  const { known, parts } = controller;
  const { capture, vorbels, memory } = parts;
  if (capture === null) return Promise.resolve();
  return runStep(
    controller,
    'carryingOn',
    async (step) => {
      await resumeTheRecording(controller, step, recording);
      const { meetingId, meetingTitle, recording: resumed } = known.status;
      if (!isOursAnd(controller, known.status, 'resuming')) return;
      noteTheCarryOn(known.decisions, resumed);
      // The officer has answered the question that the capture asks while it resumes, but not a
      // later one.
      const answered = known.status.answerWanted;
      const hasItsAnswer = isAnswered && answered !== null;
      /** Another recording, a Stop or a new question may have come in the meantime. */
      const mayGoOn = () =>
        isStillResumed(controller, resumed) && (hasItsAnswer || known.status.answerWanted === null);
      if (!mayGoOn()) return;
      const stillResumed = async <Value>(work: Promise<Value>): Promise<Value> => {
        try {
          return await inStep(controller, step, work);
        } finally {
          if (!mayGoOn()) endQuietly();
        }
      };
      try {
        const row = await stillResumed(readTheRow(controller));
        if (isLiveFor(row, meetingId)) {
          const where = await stillResumed(vorbels.readWhereToPublish());
          await stillResumed(goOnSending(controller, capture, where));
          return;
        }
      } catch (failure) {
        if (isAStepOver(failure)) throw failure;
        const isTrouble = isSessionLost(failure) || isTroubleAtVorbels(failure);
        if (hasItsAnswer && isTrouble) sayThatItStillGoesOn(controller, answered, false);
        carryOnAgainLater(known.lost, isTrouble);
        if (isSessionLost(failure) && resumed !== null) {
          if (memory.sessionCheckedFor.has(resumed)) {
            carryOnAgainLater(known.lost, false);
            throw new OfficerRefusal(MESSAGE_SIGN_IN_CANNOT_CARRY_ON);
          }
          memory.sessionCheckedFor.add(resumed);
        } else if (isTroubleAtVorbels(failure)) {
          throw new OfficerRefusal(notCarriedOnYetText(known.status));
        }
        throw failure;
      }
      await giveUpWhatIsNoLongerLive(controller, resumed, meetingTitle, meetingId);
    },
    { quiet },
  );
}

/** Records the room again without connecting to vorbels. */
export function resumeQuietly(
  controller: Controller,
  recording: Recording,
  readTheRowAfter: boolean,
): void {
  const resume = (step: StepUnderWay) => resumeTheRecording(controller, step, recording);
  void runStep(controller, 'carryingOn', resume, { quiet: true, readTheRowAfter });
}

/**
 * While the capture waits for the officer's answer, vorbels may say that the meeting has ended. The
 * question is then dropped, unless the meeting may have gone on since the loss, with only this
 * device's recording of it.
 */
export function checkTheLostMeetingIsLive(controller: Controller): Promise<void> {
  const { known, parts } = controller;
  if (parts.capture === null) return Promise.resolve();
  return runStep(
    controller,
    'carryingOn',
    async (step) => {
      const { meetingId, meetingTitle, recording } = known.status;
      if (!isOursAnd(controller, known.status, 'resuming')) return;
      const row = await inStep(
        controller,
        step,
        readTheRow(controller).catch(() => null),
      );
      if (!isStillResumed(controller, recording) || known.status.answerWanted === null) return;
      if (row === null) checkTheQuestionAgainLater(known.lost, true);
      else if (!isLiveFor(row, meetingId) && mayHaveGoneOnSince(known.status, parts.now()) === 0) {
        await giveUpWhatIsNoLongerLive(controller, recording, meetingTitle, meetingId);
      }
    },
    { quiet: true },
  );
}

export function watchesAfterALoss(controller: Controller): Watch[] {
  const { known, parts } = controller;
  const { timers } = parts;
  return [
    {
      key: () =>
        betweenSteps(
          controller,
          known.lost.carryOnAgain && !known.anotherSystem.holds && !known.status.answerWanted,
        ),
      begin: () =>
        timers.after(
          TRIED_AGAIN_AFTER_MILLISECONDS,
          () => void carryOnTheBroadcast(controller, null, { quiet: true }),
        ),
    },
    {
      key: () =>
        betweenSteps(
          controller,
          known.lost.checkTheQuestionAgain && known.status.answerWanted !== null,
        ),
      begin: () =>
        timers.after(TRIED_AGAIN_AFTER_MILLISECONDS, () => {
          checkTheQuestionAgainLater(known.lost, false);
          void checkTheLostMeetingIsLive(controller);
        }),
    },
  ];
}

/** A resume from before the sign-in may be refused after everybody has stopped waiting for it. */
export function watchForALateRefusal({ known, parts }: Controller): Watch {
  const { memory } = parts;
  return {
    key: () => whileSo(memory.refusedAfterTheWait !== null),
    begin() {
      const refused = memory.refusedAfterTheWait;
      if (refused === null) return;
      memory.refusedAfterTheWait = null;
      if (known.decisions.alreadyTried.has(refused.recording)) {
        forgetTheTry(known.decisions, refused.recording);
        noteTheCarryOn(known.decisions, refused.recording);
        decideAgain(known.decisions);
      }
      showTheProblem(known.steps, refused.message);
    },
  };
}

/** The officer has answered that the meeting is still going on. */
export function carryOnAfterTheQuestion(controller: Controller): Promise<void> {
  const { known, parts } = controller;
  const { capture, vorbels } = parts;
  const asked = questionFromTheDecision(known.decisions.last, known.status);
  const lost =
    known.decisions.last.do === 'waitForTheAnswer' ? known.decisions.last.recording : null;
  if (capture === null || asked === null) return Promise.resolve();
  return runStep(controller, 'carryingOn', async (step) => {
    const isResumed = () =>
      isStillResumed(controller, asked.recording) &&
      isOursAnd(controller, known.status, 'resuming');
    const answered = async () => {
      const row = await inStep(controller, step, readTheRow(controller));
      if (!isLiveFor(row, asked.meetingId)) return null;
      return inStep(controller, step, vorbels.readWhereToPublish());
    };
    const where = await answered().catch((failure: unknown) => {
      const isTrouble = !isSessionLost(failure) && isTroubleAtVorbels(failure);
      if (isResumed()) sayThatItStillGoesOn(controller, asked.answerWanted, false);
      throw isTrouble ? new OfficerRefusal(MESSAGE_NOT_CARRIED_ON_SENDING_NOTHING) : failure;
    });
    if (where === null) {
      if (!isResumed()) return;
      const { recording, meetingTitle, meetingId } = asked;
      sayThatItStillGoesOn(controller, asked.answerWanted, true);
      await giveUpWhatIsNoLongerLive(controller, recording, meetingTitle, meetingId);
      return;
    }
    if (known.status.phase === 'idle') await resumeTheRecording(controller, step, lost);
    if (!isResumed()) return;
    await inStep(controller, step, goOnSending(controller, capture, where));
  });
}

/** If the capture still waits for an answer, it is given along with this. */
function goOnSending(
  controller: Controller,
  capture: DeviceCapture,
  where: WhereToPublish,
): Promise<void> {
  const to = publishTo(controller, where);
  const isAsking = controller.known.status.answerWanted !== null;
  return refusedInWords(
    isAsking && capture.carryOnAfterTheQuestion
      ? capture.carryOnAfterTheQuestion(to)
      : capture.connect(to),
  );
}

/**
 * With this, what was recorded since the loss stays in the recording, also if vorbels has ended the
 * meeting. After a long sleep, the room is recorded only from the officer's answer on. A later sleep
 * asks a question of its own.
 */
function sayThatItStillGoesOn(
  { known, parts }: Controller,
  answered: AnswerWanted | null,
  isEnding: boolean,
): void {
  const { answerWanted } = known.status;
  const isTheSame =
    answerWanted?.lostAtClock === answered?.lostAtClock &&
    answerWanted?.backAtClock === answered?.backAtClock;
  if (isTheSame) ignoringFailure(parts.capture?.stillGoingOn?.(isEnding));
}

function notCarriedOnYetText({ answerWanted, paused }: DeviceCaptureStatus): string {
  // The capture asks the officer again, and nothing is sent until then.
  if (answerWanted !== null) return MESSAGE_NOT_CARRIED_ON_SENDING_NOTHING;
  return paused ? MESSAGE_NOT_CARRIED_ON_PAUSED : MESSAGE_NOT_CARRIED_ON_NOT_ANSWERING;
}

/** The officer has answered that the meeting had ended. */
export function theMeetingIsOver(controller: Controller): Promise<void> {
  const { known, parts } = controller;
  const asked = questionFromTheDecision(known.decisions.last, known.status);
  if (parts.capture === null || asked === null) return Promise.resolve();
  return runStep(controller, 'endingLost', async () => {
    let refused: unknown = null;
    const { phase, recording } = known.status;
    // This is also needed when a Stop was pressed for the recording before.
    if (phase === 'resuming' && recording === asked.recording) {
      refused = await giveUpTheResume(controller).then(() => null, asTheFailure);
    }
    if (asked.recording !== null) tried(controller, asked.recording);
    if (refused === null && asked.recording !== null) {
      refused = await finishAsEnded(controller, asked.recording);
    }
    await endAtVorbels(controller, asked.meetingId, asked.recording);
    if (refused !== null) throw asAnOfficerRefusal(refused);
  });
}

export function lostMeetingIsOver(controller: Controller, lost: Recording | null): Promise<void> {
  if (controller.parts.capture === null || lost === null) return Promise.resolve();
  return runStep(controller, 'endingLost', async () => {
    const refused = await finishAsEnded(controller, lost.id);
    await endAtVorbels(controller, lost.meetingId, lost.id);
    if (refused !== null) throw asAnOfficerRefusal(refused);
  });
}

/** This isn't a step, so it may run beside one. */
export async function finishTheRecording(
  controller: Controller,
  { id, meetingTitle, meetingId }: Recording,
  because: OverBecause | null,
): Promise<void> {
  const { parts, changed } = controller;
  if (because === 'noLongerBroadcast') {
    showTheProblem(controller.known.steps, notCarriedOnText(meetingTitle, meetingId));
    changed();
  }
  try {
    await parts.capture?.finish(id, because);
    void readTheRecordings(controller);
  } catch {
    notFinished(controller, id);
  }
}

async function resumeTheRecording(
  controller: Controller,
  step: StepUnderWay,
  recording: Recording | null,
): Promise<void> {
  const { known, parts } = controller;
  const { capture, memory, vorbels } = parts;
  if (capture === null || known.status.phase !== 'idle' || recording === null) return;
  const { id } = recording;
  const leftOfAnEarlierAsk = leftOfTheAskBeforeSignIn(controller, id);
  const waitsForIt = leftOfAnEarlierAsk > 0;
  await withWaiter(controller, isBusyOrHasEnded, async (waiter) => {
    // The try is noted before the request, as the status that shows the recording resumed allows
    // another try, and may come before the answer.
    noteTheTry(known.decisions, id);
    try {
      const asked = waitsForIt ? null : capture.resume(id, vorbels.vorbelsBaseAddress());
      if (asked !== null) await inStep(controller, step, refusedInWords(asked));
    } catch (failure) {
      forgetTheTry(known.decisions, id);
      throw failure;
    } finally {
      decideAgain(known.decisions);
    }
    const shown = waiter.within(
      waitsForIt ? leftOfAnEarlierAsk : CAPTURE_ANSWERS_WITHIN_MILLISECONDS,
    );
    const status = await inStep(controller, step, shown);
    if (status === null) {
      letItBeDoneAgain(known.decisions);
      if (waitsForIt && memory.startAskedBeforeSignIn === null) {
        // The earlier request was settled elsewhere, so the recording may still be carried on.
        forgetTheTry(known.decisions, id);
        decideAgain(known.decisions);
        return;
      }
      throw new OfficerRefusal(MESSAGE_TOO_LONG_TO_GET_READY);
    }
    if (status.phase === 'idle') throw new OfficerRefusal(captureRefusalText(status.ended));
  });
}

function leftOfTheAskBeforeSignIn({ parts }: Controller, id: string): number {
  const earlier = parts.memory.startAskedBeforeSignIn;
  return earlier?.recording === id ? millisecondsLeftOfTheWait(earlier, parts.monotonicNow()) : 0;
}

async function giveUpWhatIsNoLongerLive(
  controller: Controller,
  recording: string | null,
  meetingTitle: string | null,
  meetingId: number,
): Promise<void> {
  await giveUpTheResume(controller);
  if (recording !== null) tried(controller, recording);
  throw new OfficerRefusal(notCarriedOnText(meetingTitle, meetingId));
}

async function giveUpTheResume(controller: Controller): Promise<void> {
  const { parts } = controller;
  expectItsEnd(controller.known.asked, true);
  try {
    await parts.capture?.giveUp().catch(() => {});
    if (!(await becomesIdle(controller))) throw new OfficerRefusal(MESSAGE_COULD_NOT_STOP);
  } finally {
    expectItsEnd(controller.known.asked, false);
  }
}

/** Gives the capture's failure if it refused to finish the recording, or null. */
async function finishAsEnded(controller: Controller, recording: string): Promise<unknown> {
  try {
    await controller.parts.capture?.finish(recording, 'meetingEnded');
    return null;
  } catch (failure) {
    notFinished(controller, recording);
    return failure;
  }
}

async function endAtVorbels(
  controller: Controller,
  meetingId: number,
  recording: string | null,
): Promise<void> {
  void readTheRecordings(controller);
  if (await stopAtVorbelsIfLive(controller, meetingId))
    tellVorbelsHasTheStop(controller, recording);
}

function isStillResumed({ known, parts }: Controller, recording: string | null): boolean {
  const { phase, recording: resumed } = known.status;
  const isStoppedHere = recording !== null && parts.memory.stoppedHere.has(recording);
  return !known.ended && phase === 'resuming' && resumed === recording && !isStoppedHere;
}

function tried(controller: Controller, recording: string): void {
  noteTheTry(controller.known.decisions, recording);
  decideAgain(controller.known.decisions);
}

function notFinished(controller: Controller, recording: string): void {
  noteThatItIsNotFinished(controller.known.decisions, recording);
  controller.changed();
}
