/**
 * What becomes of the recordings on this computer after their meetings, with no screen open. One run
 * takes each of them, oldest first, as far as it can go. While the capture broadcasts nothing is
 * asked and nothing sent, and what a capture holds is left alone.
 */
import { basename } from 'node:path';
import { everyRecordingIn, recordingsFolder } from '../../recordings/recordingsFolder.ts';
import { codeOf, messageOf } from '../../shared/errors.ts';
import { isDue, readSendingNotes } from '../notes/sendingNotes.ts';
import type { RunResult } from '../rules/finishQueue.ts';
import type { FinishingJobParts, FinishingRun } from './finishingJobParts.ts';
import { endItsBroadcast, finishUpToTheSend, sendIt } from './oneRecording.ts';
import {
  finishWhatRemovalsLeft,
  removeIfItsTimeHasCome,
  removeImportsCutShort,
} from './removals.ts';
import {
  createRunContext,
  letGoOfTheLineIfItIsTheMeetings,
  say,
  theCaptureHolds,
  TheCaptureHoldsIt,
  TheLineIsTheMeetings,
  type RecordingLeft,
  type RunContext,
} from './runContext.ts';

const LINE_THIS_COMPUTER_BROADCASTS =
  'finishing: this computer is broadcasting, so nothing is done until it has stopped';
const LINE_CAPTURE_NOT_YET_SAID =
  'finishing: the capture has not yet said what it holds, so nothing is done until it has';
const LINE_NO_ADDRESSES =
  'finishing: the app has not yet said where vorbels and ve-zevoda are, so nothing can be done';
const LINE_THE_LOG_WAITS =
  'finishing: this device has begun to broadcast, so the log and the rest wait until it has stopped';
const LINE_THE_REST_WAITS =
  'finishing: this computer has begun to broadcast, so the rest waits until it has stopped';
const THE_CAPTURE_HOLDS_IT_AGAIN =
  "this computer's capture has taken it up again since the run began, so it is left to the capture";

/**
 * A system error, such as a full disk (ENOSPC) or a file that another program holds (EBUSY), may
 * pass.
 */
const A_SYSTEM_ERROR_CODE = /^E[A-Z]+$/;

export function createFinishingJob(parts: FinishingJobParts): FinishingRun {
  const { addresses, log, broadcasting, captureHasNotSaid } = parts;
  const wire = parts.newWire();
  let cutVorbels: (() => void) | null = null;
  let isStopped = false;
  let nothingDueLeftToComeBackTo = false;

  async function run(): Promise<RunResult> {
    if (broadcasting()) {
      log(captureHasNotSaid() ? LINE_CAPTURE_NOT_YET_SAID : LINE_THIS_COMPUTER_BROADCASTS);
      return 'comeBack';
    }
    if (addresses === null) {
      log(LINE_NO_ADDRESSES);
      return 'nothingMoreToDo';
    }
    if (isStopped) return 'comeBack';

    const run = createRunContext(parts, addresses, wire, () => isStopped);
    cutVorbels = run.vorbels.cutNow;
    await finishWhatRemovalsLeft(run);
    await removeImportsCutShort(run);
    const folders = await inTheOrderOfTheRun(parts);
    let saysWhatWaits = LINE_THE_REST_WAITS;
    try {
      const stops = await makeSureOfEveryStop(run, folders);
      saysWhatWaits = LINE_THE_LOG_WAITS;
      let comesBack = await sendTheLogOwed(run);
      saysWhatWaits = LINE_THE_REST_WAITS;
      let dueIsLeft = false;
      for (const folder of folders) {
        letGoOfTheLineIfItIsTheMeetings(run);
        let left = await takeOne(run, folder, () =>
          finishUpToTheSend(run, folder, stops.get(folder)),
        );
        if (left === 'toBeSent') {
          await tryTheStopsOwedAgain(run, stops);
          left = await takeOne(run, folder, () => sendIt(run, folder));
        }
        if (!(await theCaptureHolds(run, basename(folder)))) {
          await removeIfItsTimeHasCome(run, folder);
        }
        if (left !== 'toComeBackTo') continue;
        comesBack = true;
        dueIsLeft ||= isDue(await readSendingNotes(folder));
      }
      nothingDueLeftToComeBackTo = !dueIsLeft && !isStopped;
      return comesBack || isStopped ? 'comeBack' : 'nothingMoreToDo';
    } catch (error) {
      if (!(error instanceof TheLineIsTheMeetings)) throw error;
      if (!isStopped) log(saysWhatWaits);
      return 'comeBack';
    }
  }

  return {
    run,
    leftNothingDueToComeBackTo: () => nothingDueLeftToComeBackTo,
    cutTheSend() {
      wire.cutNow();
      // A stop still on its way would end the broadcast that now begins.
      if (broadcasting()) cutVorbels?.();
    },
    stopNow() {
      isStopped = true;
      wire.cutNow();
    },
  };
}

/**
 * The oldest come first. Those at which a run has met silence come after all others, the last of
 * them last.
 */
async function inTheOrderOfTheRun({ runFolder, metSilence }: FinishingJobParts): Promise<string[]> {
  const folders = await everyRecordingIn(recordingsFolder(runFolder));
  const met = [...metSilence];
  const place = (folder: string) => met.indexOf(basename(folder));
  return folders.toSorted((one, another) => place(one) - place(another));
}

/**
 * Comes before anything is sent: a meeting left on air must not wait for hours of uploads. Gives
 * how each recording is left whose stop vorbels is not known to have.
 */
async function makeSureOfEveryStop(
  run: RunContext,
  folders: readonly string[],
): Promise<Map<string, RecordingLeft>> {
  const left = new Map<string, RecordingLeft>();
  for (const folder of folders) {
    letGoOfTheLineIfItIsTheMeetings(run);
    const stop = await takeOne(run, folder, () => endItsBroadcast(run, folder));
    if (stop !== null) left.set(folder, stop);
  }
  return left;
}

/**
 * Called before each send: after one bad answer at the run's start, a meeting could otherwise stay
 * on air for hours.
 */
async function tryTheStopsOwedAgain(
  run: RunContext,
  stops: Map<string, RecordingLeft>,
): Promise<void> {
  const owed = [...stops].filter(([, left]) => left === 'toComeBackTo').map(([folder]) => folder);
  for (const folder of owed) stops.delete(folder);
  for (const [folder, left] of await makeSureOfEveryStop(run, owed)) stops.set(folder, left);
}

/** True when a run has to come back for the log. */
async function sendTheLogOwed({ parts, vorbels, wire, mustLetGoOfTheLine }: RunContext) {
  try {
    return await parts.sendTheLogOwed(vorbels, wire, mustLetGoOfTheLine);
  } catch (error) {
    if (error instanceof TheLineIsTheMeetings) throw error;
    parts.log(`finishing: the log to support could not be sent: ${messageOf(error)}`);
    return true;
  }
}

/** Whatever goes wrong with one recording, the run goes on to the next. */
async function takeOne<Left extends RecordingLeft | 'toBeSent' | null>(
  run: RunContext,
  folder: string,
  step: () => Promise<Left>,
): Promise<Left | RecordingLeft> {
  const { givenUp, parts } = run;
  const id = basename(folder);
  if (await theCaptureHolds(run, id)) return 'doneWith';
  const givenUpAs = givenUp.get(id);
  if (givenUpAs !== undefined) return givenUpAs;
  const silencesBefore = silencesMet(run);
  run.finishingNow = id;
  try {
    return await step();
  } catch (error) {
    if (error instanceof TheLineIsTheMeetings) throw error;
    const left = whatAFailureLeaves(run, id, error);
    givenUp.set(id, left);
    return left;
  } finally {
    run.finishingNow = null;
    if (silencesMet(run) > silencesBefore) {
      parts.metSilence.delete(id);
      parts.metSilence.add(id);
    }
  }
}

function whatAFailureLeaves(run: RunContext, id: string, error: unknown): RecordingLeft {
  if (error instanceof TheCaptureHoldsIt) {
    say(run, { id }, THE_CAPTURE_HOLDS_IT_AGAIN);
    return 'doneWith';
  }
  if (A_SYSTEM_ERROR_CODE.test(codeOf(error) ?? '')) {
    say(run, { id }, `could not note what was done: ${messageOf(error)}`);
    return 'toComeBackTo';
  }
  const name = error instanceof Error ? error.name : typeof error;
  say(run, { id }, `failed: ${name}: ${messageOf(error)}`);
  return 'doneWith';
}

function silencesMet({ vorbelsDidNotAnswer, uploadDidNotAnswer }: RunContext): number {
  return Number(vorbelsDidNotAnswer) + Number(uploadDidNotAnswer);
}
