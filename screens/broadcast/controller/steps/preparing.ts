/** Prepares a meeting on this device, and cancels it before it starts. */
import {
  DEFAULT_CAPTURE_FORMAT,
  formatChoiceFor,
  type CaptureFormat,
  type DeviceCapture,
} from '../../../capture/deviceCapture.ts';
import { settledWithin, every } from '../../../../tools/timers.ts';
import {
  isStreamingOrPaused,
  liveMeetingId,
  preparedMeetingId,
} from '../../../../protocol/controlRow.ts';
import { isAnswerLost, isSessionLost, isInTrouble } from '../../../vorbels/client/vorbelsError.ts';
import type { WhereToPublish } from '../../../vorbels/broadcasts/whereToPublish.ts';
import { meetingKnownBy, type WindowMeeting } from '../../../vorbels/meetings/windowMeeting.ts';
import {
  MESSAGE_COUNCIL_ALREADY_BROADCASTING,
  MESSAGE_PREPARE_STUCK,
  MESSAGE_SLEPT_BEFORE_START,
  MESSAGE_TOO_LONG_TO_GET_READY,
  stoppedGettingReadyText,
} from '../../words/steps.ts';
import { isOursAnd, type Controller } from '../controller.ts';
import { askAbout, prepareItIn } from '../known/preparing.ts';
import { oweTheUnprepare, theProblemIsOver, type StepUnderWay } from '../known/steps.ts';
import { asTheFailure, captureRefusalText, OfficerRefusal, refusedInWords } from '../failures.ts';
import { readTheRow, unprepareIfPrepared } from '../atVorbels/row.ts';
import { inStep, isAStepOver, runStep, betweenSteps } from './steps.ts';
import { showTheSwitchesOf } from '../atVorbels/switches.ts';
import {
  becomesIdle,
  isBusyOrHasEnded,
  stopTheCapture,
  withWaiter,
  type HowToStop,
} from './theCapture.ts';
import { whileSo, type Watch } from '../../../kit/state/watches.ts';

const WATCHED_EVERY_MILLISECONDS = 5000;
const UNPREPARED_AGAIN_AFTER_MILLISECONDS = 10_000;

const BROADCAST_PRESSED_WAITED_FOR_MILLISECONDS = 3000;
export const CAPTURE_ANSWERS_WITHIN_MILLISECONDS = 30_000;

export type HowToPrepare = {
  /** The meeting replaces another one that is prepared at vorbels. */
  takeOver: boolean;
  keepFormat?: boolean;
};

export function prepareTheMeeting(
  controller: Controller,
  meeting: WindowMeeting,
  { takeOver, keepFormat = false }: HowToPrepare,
): Promise<void> {
  const { known, parts } = controller;
  const { capture } = parts;
  if (capture === null) return Promise.resolve();
  // The step clears `unprepareOwed`. Without this, a meeting left prepared from here would look
  // like another device's.
  const leftPrepared = known.steps.unprepareOwed?.meetingId ?? null;
  return runStep(controller, 'preparing', async (step) => {
    askAbout(known.preparing, null);
    const row = await inStep(controller, step, readTheRow(controller));
    if (isStreamingOrPaused(row)) throw new OfficerRefusal(MESSAGE_COUNCIL_ALREADY_BROADCASTING);
    if (![null, leftPrepared].includes(preparedMeetingId(row)) && !takeOver) {
      askAbout(known.preparing, meeting);
      return;
    }
    // This stops the sending of recordings, to free the connection. The meeting waits for it only
    // briefly, and goes on if it fails.
    const pressed = settledWithin(
      parts.timers,
      BROADCAST_PRESSED_WAITED_FOR_MILLISECONDS,
      capture.broadcastPressed(),
    );
    await inStep(controller, step, pressed);
    if (!keepFormat) prepareItIn(known.preparing, DEFAULT_CAPTURE_FORMAT);
    await prepareAtVorbels(controller, step, meeting.id);
    showTheSwitchesOf(controller, meeting.id);
    try {
      await prepareTheCapture(controller, step, capture, meeting);
    } catch (failure) {
      if (isAStepOver(failure)) throw failure;
      // The capture must not go on or begin late after the officer was told that it failed. But if
      // it refused because it has just carried another meeting on, that one stays.
      if (known.status.phase === 'idle' || known.status.phase === 'prepared') {
        await endThePrepared(controller, { askedFrom: 'appItself' }).catch(() => {});
      }
      const stuck = await unprepareNowOrLater(controller, meeting.id).then(
        () => null,
        asTheFailure,
      );
      throw stuck instanceof OfficerRefusal ? stuck : failure;
    }
  });
}

/** The officer leaves the other meeting prepared. */
export function leaveItPrepared({ known, changed }: Controller): void {
  askAbout(known.preparing, null);
  changed();
}

/** The capture has only one format, so it was never asked for another. */
export function keepToTheFormatItHas({ known }: Controller): void {
  if (formatChoiceFor(known.status) === 'monoAt64Only')
    prepareItIn(known.preparing, DEFAULT_CAPTURE_FORMAT);
}

export function chooseFormat(controller: Controller, format: CaptureFormat): void {
  const { known } = controller;
  if (known.steps.now !== null || !isOursAnd(controller, known.status, 'prepared')) return;
  prepareItIn(known.preparing, format);
  const meeting = meetingKnownBy(known.status.meetingId, known.status.meetingTitle);
  void prepareTheMeeting(controller, meeting, { takeOver: true, keepFormat: true });
}

export function cancelTheBroadcast(controller: Controller): Promise<void> {
  return runStep(controller, 'cancelling', async () => {
    const { meetingId } = controller.known.status;
    await endThePrepared(controller);
    await unprepareNowOrLater(controller, meetingId);
  });
}

/**
 * Until the capture has ended, the page shows the meeting as prepared, and nobody can take it live.
 */
export async function endThePrepared(controller: Controller, how?: HowToStop): Promise<void> {
  await stopTheCapture(controller, how);
  await becomesIdle(controller);
}

export function watchesWhilePrepared(controller: Controller): Watch[] {
  const { known, parts } = controller;
  const { timers } = parts;
  return [
    {
      key: () => whileSo(isOursAnd(controller, known.status, 'prepared')),
      begin: () =>
        every(timers, WATCHED_EVERY_MILLISECONDS, () => void lookWhetherAnotherIsOnAir(controller)),
    },
    {
      key: () => betweenSteps(controller, known.steps.unprepareOwed !== null),
      begin: () =>
        timers.after(
          UNPREPARED_AGAIN_AFTER_MILLISECONDS,
          () => void sendTheUnprepareOwed(controller),
        ),
    },
  ];
}

/** Another device may take another meeting live while this one is prepared. */
async function lookWhetherAnotherIsOnAir(controller: Controller): Promise<void> {
  const { known } = controller;
  if (known.steps.now !== null) return;
  const { meetingId, meetingTitle } = known.status;
  const row = await readTheRow(controller).catch(() => null);
  const live = row && liveMeetingId(row);
  const isStillPrepared =
    isOursAnd(controller, known.status, 'prepared') && known.status.meetingId === meetingId;
  if (!live || live === meetingId || !isStillPrepared) return;
  await runStep(controller, 'cancelling', async () => {
    await endThePrepared(controller, { askedFrom: 'appItself' });
    throw new OfficerRefusal(stoppedGettingReadyText(meetingTitle));
  });
}

export function cancelAfterASleep(controller: Controller): Promise<void> {
  const { known } = controller;
  return runStep(controller, 'cancelling', async () => {
    const { meetingId } = known.status;
    if (known.status.phase === 'prepared') {
      await endThePrepared(controller, { askedFrom: 'appItself' });
    }
    // After a sleep, the network often comes back later than the computer.
    await unprepareNowOrLater(controller, meetingId).catch(() => {});
    throw new OfficerRefusal(MESSAGE_SLEPT_BEFORE_START);
  });
}

/** vorbels stopped answering, and may still show the meeting as getting ready. */
function sendTheUnprepareOwed(controller: Controller): Promise<void> {
  const { known } = controller;
  const owed = known.steps.unprepareOwed;
  if (owed === null) return Promise.resolve();
  return runStep(
    controller,
    'cancelling',
    async () => {
      try {
        await unprepareIfPrepared(controller, owed.meetingId);
      } catch (failure) {
        if (isInTrouble(failure)) return;
        if (isSessionLost(failure)) {
          oweTheUnprepare(known.steps, null);
          throw failure;
        }
      }
      oweTheUnprepare(known.steps, null);
      theProblemIsOver(known.steps, MESSAGE_PREPARE_STUCK);
    },
    { quiet: true },
  );
}

/** Gives the publish details in the form that the capture takes. */
export function publishTo(
  { parts }: Controller,
  { address, user, password }: WhereToPublish,
): { publishAddress: string; publishUser: string | null; publishPassword: string | null } {
  return {
    publishAddress: parts.vorbels.publishAddressFor(address),
    publishUser: user,
    publishPassword: password,
  };
}

async function prepareAtVorbels(
  controller: Controller,
  step: StepUnderWay,
  meetingId: number,
): Promise<void> {
  const { known, parts } = controller;
  try {
    await inStep(controller, step, parts.vorbels.prepareMeeting(meetingId));
  } catch (failure) {
    if (!isAnswerLost(failure)) throw failure;
    const row = await inStep(
      controller,
      step,
      readTheRow(controller).catch(() => null),
    );
    // The meeting may be ready on this device already, if only its sound format changes.
    if (row === null && known.status.phase === 'idle') unprepareLater(controller, meetingId);
    if (row === null || preparedMeetingId(row) !== meetingId) throw failure;
  }
}

async function prepareTheCapture(
  controller: Controller,
  step: StepUnderWay,
  capture: DeviceCapture,
  meeting: WindowMeeting,
): Promise<void> {
  const { known, parts } = controller;
  const { vorbels, council } = parts;
  await withWaiter(controller, isBusyOrHasEnded, async (waiter) => {
    const where = capture.relayHoldsTheCredential
      ? { address: null, user: null, password: null }
      : await inStep(controller, step, vorbels.readWhereToPublish());
    if (capture.useSession) {
      capture.useSession(await inStep(controller, step, vorbels.sessionToken()));
    }
    if (known.status.phase === 'idle') parts.memory.stopAsked = null;
    const { channels, bitRate } = known.preparing.format;
    const isDefault =
      channels === DEFAULT_CAPTURE_FORMAT.channels && bitRate === DEFAULT_CAPTURE_FORMAT.bitRate;
    const asked = capture.prepare({
      vorbelsAddress: vorbels.vorbelsBaseAddress(),
      council,
      meetingId: meeting.id,
      meetingTitle: meeting.title,
      ...publishTo(controller, where),
      ...(isDefault ? {} : { channels, bitRate }),
    });
    await inStep(controller, step, refusedInWords(asked));
    const shown = waiter.within(CAPTURE_ANSWERS_WITHIN_MILLISECONDS);
    const status = await inStep(controller, step, shown);
    if (status === null) throw new OfficerRefusal(MESSAGE_TOO_LONG_TO_GET_READY);
    if (status.phase === 'idle') throw new OfficerRefusal(captureRefusalText(status.ended));
  });
}

/** If vorbels can't be told now, it is told again later. */
export async function unprepareNowOrLater(
  controller: Controller,
  meetingId: number,
): Promise<void> {
  try {
    await unprepareIfPrepared(controller, meetingId);
  } catch (failure) {
    if (!isInTrouble(failure)) throw failure;
    unprepareLater(controller, meetingId);
  }
}

function unprepareLater(controller: Controller, meetingId: number): never {
  oweTheUnprepare(controller.known.steps, { meetingId });
  throw new OfficerRefusal(MESSAGE_PREPARE_STUCK);
}
