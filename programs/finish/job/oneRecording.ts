/**
 * One recording through its steps: its stop at vorbels, the joined file, the decision and the send.
 * Each step notes its result at once, and the next run takes the recording up from what is noted.
 */
import { basename } from 'node:path';
import {
  MADE_BY_A_BROADCAST,
  NO_MEETING,
  readNotes,
  type NotesOfARecording,
} from '../../recordings/recordingNotes.ts';
import { lastRecordedAt } from '../../recordings/recordingTimes.ts';
import { isAbandoned } from '../../recordings/recordingIsOver.ts';
import { joinFailedForGood } from '../joining/joinedRecording.ts';
import {
  decideItIsOver,
  isOver,
  theOfficerEndedIt,
  WHY_ABANDONED,
  whyItIsOver,
} from '../joining/recordingOver.ts';
import {
  isAtItsEnd,
  isDecided,
  isDue,
  isHeld,
  isNotNeeded,
  isSetAside,
  readSendingNotes,
  type SendingNotes,
} from '../notes/sendingNotes.ts';
import { vorbelsHasTheStop } from '../notes/sendingSteps.ts';
import { meetingOf } from '../recordings/whatItIsOf.ts';
import { decideWhatBecomesOfIt } from './decisionStep.ts';
import { joinCheckAndKeepTheSha256 } from './joinStep.ts';
import {
  letGoIfTheCaptureHolds,
  say,
  sayOnce,
  type RecordingInHand,
  type RecordingLeft,
  type RunContext,
} from './runContext.ts';
import { send } from './sendStep.ts';
import { makeSureVorbelsHasTheStop } from './stopStep.ts';

/**
 * Reads a recording. Null when there is nothing to do for it, in this run or any other, before
 * something changes.
 */
async function toBeFinished(
  run: RunContext,
  folder: string,
): Promise<{ recording: RecordingInHand; sending: SendingNotes } | null> {
  const id = basename(folder);
  const notes = await readNotes(folder);
  // The notes' council and meeting go into requests, so they have to be those in the folder's name.
  if (!notes || !id.startsWith(`${notes.council}-${notes.meetingId}-`)) return null;
  const recording: RecordingInHand = { id, folder, notes };
  if (notes.fromBeforeTheFinishingJob) {
    sayOnce(
      run,
      recording,
      'made before the finishing job',
      'made before the app had a finishing job: it is left as it is, for a person to decide what ' +
        'becomes of it',
    );
    return null;
  }
  const sending = await readSendingNotes(folder);
  const isDone = isAtItsEnd(sending) || isNotNeeded(sending) || isHeld(sending);
  return isDone ? null : { recording, sending };
}

/**
 * The first step: ends the broadcast at vorbels. Null once vorbels is known to have the stop, or
 * needs none.
 */
export async function endItsBroadcast(
  run: RunContext,
  folder: string,
): Promise<RecordingLeft | null> {
  const found = await toBeFinished(run, folder);
  if (found === null) return 'doneWith';
  const { recording, sending } = found;
  const { notes } = recording;
  if (!(await isOver(folder, notes))) return takeItAsOverOnceAbandoned(run, recording);
  if (notes.made !== MADE_BY_A_BROADCAST || sending.vorbelsHadTheStopAtClock > 0) return null;
  const mayStopIt =
    (await theOfficerEndedIt(folder, notes)) || (await whyItIsOver(folder)) === WHY_ABANDONED;
  const left = await makeSureVorbelsHasTheStop(run, recording, mayStopIt);
  if (left === null) await vorbelsHasTheStop(folder, run.parts.clock());
  return left;
}

/**
 * The steps after the first. `stop` says how the first left the recording, and is missing once
 * vorbels has the stop.
 */
export async function finishUpToTheSend(
  run: RunContext,
  folder: string,
  stop: RecordingLeft | undefined,
): Promise<RecordingLeft | 'toBeSent'> {
  const found = await toBeFinished(run, folder);
  if (found === null) return 'doneWith';
  const { recording, sending } = found;
  const { notes } = recording;
  if (!(await isOver(folder, notes))) return stop ?? 'doneWith';
  if (isSetAside(sending) || (await joinFailedForGood(folder))) return stop ?? 'doneWith';
  // The join does not wait for the stop.
  const joined = await joinCheckAndKeepTheSha256(run, recording);
  const waitsForEither = stop ?? joined;
  if (waitsForEither !== null) return waitsForEither;

  if (notes.made !== MADE_BY_A_BROADCAST && (await meetingOf(folder, notes)) === NO_MEETING) {
    sayOnce(
      run,
      recording,
      'no meeting chosen',
      'no meeting is chosen for it yet: nothing is sent until someone chooses it',
    );
    return 'doneWith';
  }
  if (!isDecided(await readSendingNotes(folder))) {
    const left = await decideWhatBecomesOfIt(run, recording);
    if (left !== null) return left;
  }
  const now = await readSendingNotes(folder);
  // The notes are read again: the first time another program may have held the file, and so hidden
  // that the recording is sent.
  return isDue(now) && !isAtItsEnd(now) ? 'toBeSent' : 'doneWith';
}

/** The last step. A meeting chosen since the one before it has undone the decision. */
export async function sendIt(run: RunContext, folder: string): Promise<RecordingLeft> {
  const found = await toBeFinished(run, folder);
  return found !== null && isDue(found.sending) ? send(run, found.recording) : 'doneWith';
}

/** Treats a recording as over once nobody has come back to it for long. Null when it is over. */
async function takeItAsOverOnceAbandoned(
  run: RunContext,
  recording: RecordingInHand,
): Promise<RecordingLeft | null> {
  const { broadcasting, clock, sendingChanged } = run.parts;
  const { id, folder, notes } = recording;
  if (!isAbandoned(await lastRecordedAtOf(folder, notes), clock())) return 'doneWith';
  if (notes.made === MADE_BY_A_BROADCAST) {
    const left = await makeSureVorbelsHasTheStop(run, recording, true);
    if (left !== null) return left;
  }
  if (broadcasting()) return 'toComeBackTo';
  await letGoIfTheCaptureHolds(run, id);
  await decideItIsOver(folder, WHY_ABANDONED, clock());
  // The stop is noted only now: if the meeting were carried on after all, it would pass for that
  // one's own stop.
  if (notes.made === MADE_BY_A_BROADCAST) await vorbelsHasTheStop(folder, clock());
  say(
    run,
    recording,
    'nobody stopped it, and nobody has come back to it in twelve hours: it is treated as over',
  );
  sendingChanged(false);
  return null;
}

async function lastRecordedAtOf(folder: string, notes: NotesOfARecording): Promise<number> {
  return (await lastRecordedAt(folder, notes)) || notes.lastRanAtClock;
}
