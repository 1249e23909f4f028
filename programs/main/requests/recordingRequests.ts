/** Answers what the screens ask about the recordings on this computer. */
import { everyCall, RECORDING_CALLS } from '../../../protocol/calls.ts';
import type { FinishingWatch, PlainCallName } from '../children/finishingWatch.ts';
import type { AnswerRequests } from '../runtime/desktopRuntime.ts';
import { answerEach } from './answerEach.ts';
import { readTheCall } from './callReaders.ts';
import { keepWhereToFinish, type WhereToFinishParts } from './whereToFinish.ts';

/**
 * Includes the parts of keepWhereToFinish, so that the whole record can be handed on to it.
 */
export type RecordingRequestsParts = WhereToFinishParts & {
  readonly finishing: FinishingWatch;
  /** Null when none was chosen. */
  readonly chooseAFile: () => Promise<string | null>;
  /** The calendar clock, with which every decision about a recording is stamped. */
  readonly clock: () => number;
};

export function answerRecordingRequests(
  answer: AnswerRequests,
  parts: RecordingRequestsParts,
): void {
  const { finishing, chooseAFile, clock, log } = parts;

  // The calls from the list are spread first, so an operation of the same name below would replace
  // one of them.
  answerEach(answer, {
    ...everyCall(RECORDING_CALLS, (call) => async (...given: unknown[]) => {
      const asked = readTheCall(call as PlainCallName, given);
      // Stamped after reading: arguments that can't be read reject the promise before the clock or
      // the finishing is reached.
      return finishing.ask({ ...asked, atClock: clock() });
    }),
    recordings: () => finishing.recordings(),
    logToSupport: () => finishing.logToSupport(),
    vorbelsHasTheStop: async (...given) =>
      finishing.vorbelsHasTheStop(readTheCall('vorbelsHasTheStop', given).recording, clock()),
    async importRecording(...given) {
      // Read before the file is chosen, so an odd council is refused without a question to the
      // officer.
      const { council } = readTheCall('importRecording', given);
      const file = await chooseAFile();
      // Choosing nothing is no failure: the answer is ok, with no recording and no refusal.
      if (file === null) return { ok: true, recording: null, refused: null };
      log(`a recording file was chosen to be sent for ${council}`);
      // The clock is read only now, so the stamp doesn't precede the choice.
      return finishing.importRecording(council, file, clock());
    },
    finishWith: (addresses) => keepWhereToFinish(addresses, parts),
  });
}
