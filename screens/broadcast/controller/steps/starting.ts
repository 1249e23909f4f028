/**
 * Takes a prepared meeting on air. The capture is told first, then vorbels, then the capture again.
 */
import { isLiveFor, isStreamingOrPaused } from '../../../../protocol/controlRow.ts';
import { isSessionLost } from '../../../vorbels/client/vorbelsError.ts';
import {
  MESSAGE_COUNCIL_NOW_BROADCASTING_ANOTHER,
  MESSAGE_NOT_REACHED_TO_START,
} from '../../words/steps.ts';
import { isOursAnd, type Controller } from '../controller.ts';
import { noteWhetherListenersCanHear } from '../known/row.ts';
import { isNoAnswer, OfficerRefusal, refusedInWords } from '../failures.ts';
import { readTheRow, unprepareIfPrepared } from '../atVorbels/row.ts';
import { inStep, isAStepOver, runStep } from './steps.ts';
import { stopTheCapture } from './theCapture.ts';

export function goLive(controller: Controller): Promise<void> {
  const { known, parts } = controller;
  const { capture, vorbels } = parts;
  const isReady = isOursAnd(controller, known.status, 'prepared') && !known.asked.stopTaken;
  if (capture === null || !isReady || isATestUnderWay(controller)) return Promise.resolve();
  const inWords = <Value>(work: Promise<Value>) =>
    capture.refusalsAreForTheOfficer ? refusedInWords(work) : work;

  return runStep(controller, 'starting', async (step) => {
    const { meetingId } = known.status;
    try {
      const row = await inStep(controller, step, readTheRow(controller));
      if (isStreamingOrPaused(row) && !isLiveFor(row, meetingId)) {
        throw new OfficerRefusal(MESSAGE_COUNCIL_NOW_BROADCASTING_ANOTHER);
      }
      // If vorbels's answer is lost, the capture can then find out by itself that the meeting has
      // started.
      await inStep(controller, step, inWords(capture.startAsked()));
      if (isATestUnderWay(controller)) return;
      if (!isOursAnd(controller, known.status, 'prepared')) {
        // If the capture has ended by itself, vorbels must not start the meeting. It may also be
        // live already.
        await unprepareIfPrepared(controller, meetingId).catch(() => {});
        return;
      }
      const started = vorbels.startMeeting(meetingId, { video: false });
      const { reachesListeners } = await inStep(controller, step, started);
      noteWhetherListenersCanHear(known.row, reachesListeners);
      await inStep(controller, step, inWords(capture.goLive()));
    } catch (failure) {
      if (isAStepOver(failure)) throw failure;
      if (isSessionLost(failure)) {
        await stopTheCapture(controller, { askedFrom: 'appItself' }).catch(() => {});
        await unprepareIfPrepared(controller, meetingId).catch(() => {});
      }
      throw isNoAnswer(failure) ? new OfficerRefusal(MESSAGE_NOT_REACHED_TO_START) : failure;
    }
  });
}

function isATestUnderWay({ known }: Controller): boolean {
  return known.status.test !== null && known.status.test.stage !== 'over';
}
