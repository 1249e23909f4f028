/**
 * Answers what the screens ask about the recordings on this computer, about carrying a meeting on after
 * a loss, and about a broadcast that answers no more.
 */
import type { CaptureWatch } from '../children/captureWatch.ts';
import type { CaptureRestart } from '../children/captureRestart.ts';
import type { FinishWatch } from '../children/finishWatch.ts';
import type { CaptureHoldFollower } from '../children/whatTheCaptureHolds.ts';
import type { AnswerRequests } from '../runtime/desktopRuntime.ts';
import { answerEach } from './answerEach.ts';
import {
  becauseGiven,
  councilGiven,
  meetingGiven,
  personGiven,
  publishToGiven,
  recordingGiven,
  vorbelsAddressGiven,
} from './given.ts';
import { keepWhereToFinish, type WhereToFinishParts } from './whereToFinish.ts';

export type RecordingRequestsParts = WhereToFinishParts & {
  readonly watch: Pick<CaptureWatch, 'ask'>;
  readonly finishing: FinishWatch;
  readonly resumes: Pick<CaptureHoldFollower, 'resumeAsked' | 'resumeAnswered'>;
  readonly restart: Pick<CaptureRestart, 'startTheCaptureAgain'>;
  /** Null when none was chosen. */
  readonly chooseAFile: () => Promise<string | null>;
  /** The calendar clock, with which every decision about a recording is stamped. */
  readonly clock: () => number;
};

export function answerRecordingRequests(
  answer: AnswerRequests,
  parts: RecordingRequestsParts,
): void {
  const { watch, finishing, resumes, restart, chooseAFile, clock, log } = parts;

  answerEach(answer, {
    async resume(givenRecording, givenAddress) {
      const recording = recordingGiven(givenRecording);
      const vorbelsAddress = vorbelsAddressGiven(givenAddress);
      let isTaken = false;
      resumes.resumeAsked();
      try {
        const taken = await watch.ask({ call: 'resume', recording, vorbelsAddress });
        isTaken = taken.ok;
        return taken;
      } finally {
        resumes.resumeAnswered(isTaken);
      }
    },
    connect: (to) => watch.ask({ call: 'connect', to: publishToGiven(to) }),
    carryOnAfterTheQuestion: (to) =>
      watch.ask({ call: 'carryOnAfterTheQuestion', to: publishToGiven(to) }),
    startTheCaptureAgain: () => restart.startTheCaptureAgain(),

    recordings: () => finishing.recordings(),
    finish: (recording, because) =>
      finishing.ask({
        call: 'finish',
        recording: recordingGiven(recording),
        because: becauseGiven(because),
      }),
    release: (recording, by) =>
      finishing.ask({
        call: 'release',
        recording: recordingGiven(recording),
        by: personGiven(by),
        atClock: clock(),
      }),
    chooseMeeting: (recording, meeting, by, release) =>
      finishing.ask({
        call: 'chooseMeeting',
        recording: recordingGiven(recording),
        meeting: meetingGiven(meeting),
        by: personGiven(by),
        release: release === true,
        atClock: clock(),
      }),
    chooseCouncil: (recording, council, by) =>
      finishing.ask({
        call: 'chooseCouncil',
        recording: recordingGiven(recording),
        council: councilGiven(council),
        by: personGiven(by),
        atClock: clock(),
      }),
    setAside: (recording, by) =>
      finishing.ask({
        call: 'setAside',
        recording: recordingGiven(recording),
        by: personGiven(by),
        atClock: clock(),
      }),
    sendTheLog: () => finishing.ask({ call: 'sendTheLog', atClock: clock() }),
    logToSupport: () => finishing.logToSupport(),

    finishWith: (addresses) => keepWhereToFinish(addresses, parts),
    vorbelsHasTheStop: (recording) =>
      finishing.vorbelsHasTheStop(recordingGiven(recording), clock()),
    broadcastPressed: () => finishing.ask({ call: 'broadcastPressed', atClock: clock() }),
    async importRecording(given) {
      const council = councilGiven(given);
      const file = await chooseAFile();
      if (file === null) return { ok: true, recording: null, refused: null };
      log(`a recording file was chosen to be sent for ${council}`);
      return finishing.importRecording(council, file, clock());
    },
  });
}
