/**
 * Lets go of a recording whose capture has asked the officer whether the meeting goes on, and has had
 * no answer for twelve hours, with nothing recorded. The finishing can't treat the meeting as
 * abandoned while a capture holds it.
 */
import type { CaptureStatus } from '../../../protocol/captureProtocol.ts';
import { isAbandoned } from '../../recordings/recordingIsOver.ts';
import { readNotes } from '../../recordings/recordingNotes.ts';
import { recordingFolder } from '../../recordings/recordingsFolder.ts';
import { whenThePartsWereWritten } from '../../recordings/recordingTimes.ts';
import { messageOf } from '../../shared/errors.ts';
import { every, realTimers } from '../../../tools/timers.ts';
import type { CaptureWatch } from './captureWatch.ts';

export type QuestionLeftParts = {
  readonly runFolder: string;
  readonly captureWatch: Pick<CaptureWatch, 'latestStatus' | 'ask'>;
  readonly log: (line: string) => void;
  /** The calendar clock. */
  readonly clock: () => number;
};

/** When the question is looked at: each hour, and once the capture knows that the computer has woken. */
export type QuestionWatch = {
  start(): void;
  computerWoke(): void;
  captureSays(status: CaptureStatus): void;
  end(): void;
};

const LOOKED_AT_EVERY_MILLISECONDS = 3_600_000;
const STATUSES_WATCHED_AFTER_A_WAKE = 10;

export function createQuestionWatch(parts: QuestionLeftParts, timers = realTimers): QuestionWatch {
  const look = (): void => void letGoOfAQuestionLeftTwelveHours(parts);
  let stopLooking: (() => void) | null = null;
  /** How many more statuses may pass after a wake before the question is looked at all the same. */
  let statusesLeft = 0;
  return {
    start() {
      stopLooking = every(timers, LOOKED_AT_EVERY_MILLISECONDS, look);
    },
    computerWoke() {
      statusesLeft = STATUSES_WATCHED_AFTER_A_WAKE;
    },
    /**
     * The capture learns of a wake later than this process. Until then its status is from before
     * the sleep.
     */
    captureSays({ phase }) {
      if (statusesLeft === 0 || phase === 'idle') return;
      statusesLeft -= 1;
      if ((phase === 'live' || phase === 'prepared') && statusesLeft > 0) return;
      statusesLeft = 0;
      look();
    },
    end: () => stopLooking?.(),
  };
}

export async function letGoOfAQuestionLeftTwelveHours(parts: QuestionLeftParts): Promise<void> {
  const { runFolder, captureWatch, log, clock } = parts;
  const recording = askedAbout(captureWatch.latestStatus());
  if (recording === null) return;
  try {
    if (!(await hasWaitedTwelveHours(runFolder, recording, clock()))) return;
  } catch (error) {
    log(
      `whether the question about ${recording} has waited twelve hours could not be read: ${messageOf(error)}`,
    );
    return;
  }
  // The officer may have answered during the reading.
  if (askedAbout(captureWatch.latestStatus()) !== recording) return;
  log(
    `the question about ${recording} has waited twelve hours with nothing recorded: the recording is let go as a lost capture's is, every part kept and none confirmed, and the finishing job treats the meeting as abandoned`,
  );
  // The officer's own answer, `giveUp`, would throw away what was recorded after the loss.
  const answer = await captureWatch.ask({ call: 'letTheRecordingGo' });
  if (!answer.ok) log(`the recording ${recording} could not be let go: ${answer.message}`);
}

/** The recording whose question is open while nothing is being sent, or null. */
function askedAbout(status: CaptureStatus): string | null {
  const { phase, answerWanted, sendingToWowza, recording } = status;
  return phase === 'resuming' && answerWanted !== null && !sendingToWowza ? recording : null;
}

async function hasWaitedTwelveHours(
  runFolder: string,
  recording: string,
  nowClock: number,
): Promise<boolean> {
  const folder = recordingFolder(runFolder, recording);
  const notes = await readNotes(folder);
  if (notes === null) return false;
  return isAbandoned(notes, await whenThePartsWereWritten(folder, notes), nowClock);
}
