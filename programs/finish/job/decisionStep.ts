/** Decides once what becomes of a joined recording: not needed, to be sent, or held for a person. */
import {
  MADE_BY_AN_IMPORT,
  NO_MEETING,
  readNotes,
  type NotesOfARecording,
} from '../../recordings/recordingNotes.ts';
import { isMarkedThatSoundIsMissing } from '../../recordings/markers.ts';
import {
  everyRecordingIn,
  hasALaterOneOfTheSameMeeting,
  recordingsFolder,
} from '../../recordings/recordingsFolder.ts';
import {
  lastSoundAt,
  partsGone,
  partsStopLeftOut,
  partsStopLeftOutSentToWowza,
  WHY_ABANDONED,
  whyItIsOver,
} from '../joining/recordingOver.ts';
import { isReleased, readSendingNotes } from '../notes/sendingNotes.ts';
import { itIsDue, itIsHeld, itIsHeldAgain, itIsNotNeeded } from '../notes/sendingSteps.ts';
import { councilOf, meetingOf, whatItIsOf } from '../recordings/whatItIsOf.ts';
import {
  decide,
  recordingMayBeAskedFor,
  turnsOnTheRecording,
  type RecordingFacts,
} from '../rules/dueRule.ts';
import {
  COMPUTER_HELD_BECAUSE,
  COMPUTER_REASONS,
  type ComputersHeldWord,
} from '../rules/dueWords.ts';
import { someoneAt, tokenToAskWith } from './signedIn.ts';
import { say, type RecordingInHand, type RecordingLeft, type RunContext } from './runContext.ts';

export async function decideWhatBecomesOfIt(
  run: RunContext,
  recording: RecordingInHand,
): Promise<RecordingLeft | null> {
  const { folder, notes } = recording;
  const { clock, sendingChanged } = run.parts;
  let facts = await factsOf(run, recording);
  const isToBeAsked =
    turnsOnTheRecording(facts) &&
    !run.vorbelsDidNotAnswer &&
    recordingMayBeAskedFor(facts.vorbelsHadTheStopAtClock, clock());
  if (isToBeAsked) {
    const council = await councilOf(folder, notes);
    const meetingId = await meetingOf(folder, notes);
    const token = tokenToAskWith(run);
    const shown = await run.vorbels.recordingOf(council, meetingId, clock(), token);
    if (shown.withheld) {
      const someone = await someoneAt(council, run, recording);
      if (typeof someone === 'string') return someone;
    }
    facts = { ...facts, recording: shown };
  }

  const verdict = decide(facts);
  switch (verdict.kind) {
    case 'clean':
      await itIsNotNeeded(folder, clock());
      say(run, recording, 'not sent: the meeting was clean');
      break;
    case 'notYet':
      say(run, recording, "waiting for vorbels to show Wowza's recording of it");
      return 'toComeBackTo';
    case 'held':
      return held(run, recording, verdict.heldBecause);
    case 'due': {
      await itIsDue(folder, verdict.reasons, clock());
      const sentences = verdict.reasons.map((reason) => COMPUTER_REASONS[reason]);
      say(run, recording, `to be sent: ${sentences.join('; ')}`);
      break;
    }
  }
  sendingChanged(false);
  return null;
}

/** What is known of the recording, read afresh each time, without what vorbels shows. */
export async function factsOf(
  { parts }: RunContext,
  { folder, notes }: RecordingInHand,
): Promise<RecordingFacts> {
  const { vorbelsHadTheStopAtClock } = await readSendingNotes(folder);
  return {
    abandoned: (await whyItIsOver(folder)) === WHY_ABANDONED,
    parts: notes.parts.length,
    partsLeftOut: await partsStopLeftOut(folder, notes),
    partsLeftOutSentToWowza: await partsStopLeftOutSentToWowza(folder, notes),
    partsGone: await partsGone(folder, notes),
    isMarkedThatSoundIsMissing: await isMarkedThatSoundIsMissing(folder),
    evidence: notes.evidence,
    sampleRate: notes.sampleRate,
    startedAtMs: notes.startedAtMs,
    firstPartBeganAtClock: firstPartBeganAtClock(notes),
    lastSoundAtClock: await lastSoundAt(folder, notes),
    laterRecordingOnThisDevice: await laterOneOnThisDevice(parts.runFolder, folder),
    stopPressedAtClock: notes.stopPressedAtClock,
    vorbelsHadTheStopAtClock,
    recording: null,
    nowClock: parts.clock(),
    made: notes.made,
  };
}

/** Whether a later recording of the same meeting is here, by the times in the folders' names. */
function laterOneOnThisDevice(runFolder: string, folder: string): Promise<boolean> {
  return hasALaterOneOfTheSameMeeting(recordingsFolder(runFolder), folder, (another) =>
    whatItIsOf(another, readNotes),
  );
}

/** Whether another recording of the same meeting was begun here after the time given. */
export async function laterOneOnThisDeviceSince(
  { parts }: RunContext,
  folder: string,
  sinceClock: number,
): Promise<boolean> {
  const own = await whatItIsOf(folder, readNotes);
  if (own === null || own.meetingId === NO_MEETING) return false;
  for (const another of await everyRecordingIn(recordingsFolder(parts.runFolder))) {
    const notes = another === folder ? null : await readNotes(another);
    if (notes === null || notes.made === MADE_BY_AN_IMPORT) continue;
    if (firstPartBeganAtClock(notes) <= sinceClock) continue;
    const isOfTheSame =
      (await councilOf(another, notes)) === own.council &&
      (await meetingOf(another, notes)) === own.meetingId;
    if (isOfTheSame) return true;
  }
  return false;
}

/**
 * Holds the recording until a person decides. That is so even if a person pressed Send it anyway
 * before: that answered another hold, and it is offered again.
 */
export async function held(
  run: RunContext,
  recording: RecordingInHand,
  because: ComputersHeldWord,
): Promise<RecordingLeft> {
  const { folder } = recording;
  const { clock, sendingChanged } = run.parts;
  const why = COMPUTER_HELD_BECAUSE[because];
  if (isReleased(await readSendingNotes(folder))) {
    await itIsHeldAgain(folder, because, clock());
    const what = 'held again, though someone pressed Send it anyway';
    say(run, recording, `${what}: ${why}. It is kept until someone decides again`);
  } else {
    await itIsHeld(folder, because, clock());
    const what = 'held, neither sent nor counted as not needed';
    const until = 'It stays on the computer until someone decides what becomes of it';
    say(run, recording, `${what}: ${why}. ${until}`);
  }
  sendingChanged(false);
  return 'doneWith';
}

function firstPartBeganAtClock({ parts }: NotesOfARecording): number {
  return parts[0]?.beganAtClock ?? 0;
}
