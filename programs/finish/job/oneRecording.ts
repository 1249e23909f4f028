/**
 * One recording through its steps: its stop at vorbels, the joined file, the decision and the send.
 * Each step notes its result at once, and the next run takes the recording up from what is noted.
 */
import { MADE_BY_A_BROADCAST, NO_MEETING } from '../../recordings/recordingNotes.ts';
import { whenThePartsWereWritten } from '../../recordings/recordingTimes.ts';
import { isAbandoned } from '../../recordings/recordingIsOver.ts';
import { decideItIsOver, theOfficerEndedIt, WHY_ABANDONED } from '../notes/whyItIsOver.ts';
import {
  isAtItsEnd,
  isDecided,
  isDue,
  isHeld,
  isNotNeeded,
  isSetAside,
  readSendingNotes,
} from '../notes/sendingNotes.ts';
import { vorbelsHasTheStop } from '../notes/sendingSteps.ts';
import { whatItIsOf } from '../notes/whatItIsOf.ts';
import {
  asItStands,
  findRecording,
  type RecordingAsItStands,
  type RecordingInHand,
} from '../recordings/recordingAsItStands.ts';
import { decideWhatBecomesOfIt } from './decisionStep.ts';
import { joinCheckAndKeepTheSha256 } from './joinStep.ts';
import {
  letGoIfTheCaptureHolds,
  say,
  sayOnce,
  type RecordingLeft,
  type RunContext,
} from './runContext.ts';
import { send } from './sendStep.ts';
import { makeSureVorbelsHasTheStop } from './stopStep.ts';

/**
 * Reads a recording. Null when there is nothing to do for it, in this run or any other, before
 * something changes.
 */
async function toBeFinished(run: RunContext, folder: string): Promise<RecordingAsItStands | null> {
  const found = await findRecording(folder);
  if (found === null) return null;
  const { id, notes } = found;
  // The notes' council and meeting go into requests, so they have to be those in the folder's name.
  if (!id.startsWith(`${notes.council}-${notes.meetingId}-`)) return null;
  if (notes.fromBeforeTheFinishingJob) {
    sayOnce(
      run,
      found,
      'made before the finishing job',
      'made before the app had a finishing job: it is left as it is, for a person to decide what ' +
        'becomes of it',
    );
    return null;
  }
  const recording = await asItStands(found);
  const { sending } = recording;
  return isAtItsEnd(sending) || isNotNeeded(sending) || isHeld(sending) ? null : recording;
}

/**
 * The first step: ends the broadcast at vorbels. Null once vorbels is known to have the stop, or
 * needs none.
 */
export async function endItsBroadcast(
  run: RunContext,
  folder: string,
): Promise<RecordingLeft | null> {
  const recording = await toBeFinished(run, folder);
  if (recording === null) return 'doneWith';
  const { notes, isOver, why, sending } = recording;
  if (!isOver) return takeItAsOverOnceAbandoned(run, recording);
  if (notes.made !== MADE_BY_A_BROADCAST || sending.vorbelsHadTheStopAtClock > 0) return null;
  const mayStopIt = theOfficerEndedIt(notes, why) || why === WHY_ABANDONED;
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
  const recording = await toBeFinished(run, folder);
  if (recording === null) return 'doneWith';
  const { notes, isOver, joinFailedForGood } = recording;
  if (!isOver || isSetAside(recording.sending) || joinFailedForGood) return stop ?? 'doneWith';
  // The join does not wait for the stop.
  const joined = await joinCheckAndKeepTheSha256(run, recording);
  const waitsForEither = stop ?? joined;
  if (waitsForEither !== null) return waitsForEither;

  // The join can have taken minutes, in which a person may have chosen the meeting.
  const joinedSending = await readSendingNotes(folder);
  const { meetingId } = whatItIsOf(notes, joinedSending);
  if (notes.made !== MADE_BY_A_BROADCAST && meetingId === NO_MEETING) {
    sayOnce(
      run,
      recording,
      'no meeting chosen',
      'no meeting is chosen for it yet: nothing is sent until someone chooses it',
    );
    return 'doneWith';
  }
  if (!isDecided(joinedSending)) {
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
  const recording = await toBeFinished(run, folder);
  return recording !== null && isDue(recording.sending) ? send(run, recording) : 'doneWith';
}

/** Treats a recording as over once nobody has come back to it for long. Null when it is over. */
async function takeItAsOverOnceAbandoned(
  run: RunContext,
  recording: RecordingInHand,
): Promise<RecordingLeft | null> {
  const { broadcasting, clock, sendingChanged } = run.parts;
  const { id, folder, notes } = recording;
  const written = await whenThePartsWereWritten(folder, notes);
  if (!isAbandoned(notes, written, clock())) return 'doneWith';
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
