/** Decides once what becomes of a joined recording: not needed, to be sent, or held for a person. */
import {
  unconfirmedPartsAtTheEnd,
  unconfirmedPartsAtTheEndSentToWowza,
} from '../../recordings/noteOperations.ts';
import { isMarkedThatSoundIsMissing } from '../../recordings/markers.ts';
import type { NotesOfARecording } from '../../recordings/recordingNotes.ts';
import {
  lastSoundAt,
  whenThePartsWereWritten,
  type PartsWritten,
} from '../../recordings/recordingTimes.ts';
import { whatIsJoined } from '../joining/joinPlan.ts';
import { WHY_ABANDONED } from '../notes/whyItIsOver.ts';
import { isReleased, readSendingNotes } from '../notes/sendingNotes.ts';
import { itIsDue, itIsHeld, itIsHeldAgain, itIsNotNeeded } from '../notes/sendingSteps.ts';
import { whatItIsOf } from '../notes/whatItIsOf.ts';
import { asItStands, type RecordingInHand } from '../recordings/recordingAsItStands.ts';
import { wasRecordedAgain } from '../recordings/recordedAgain.ts';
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
import { say, type RecordingLeft, type RunContext } from './runContext.ts';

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
    const { council, meetingId } = whatItIsOf(notes, await readSendingNotes(folder));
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
  recording: RecordingInHand,
): Promise<RecordingFacts> {
  const { folder, notes, why, sending } = await asItStands(recording);
  const written = await whenThePartsWereWritten(folder, notes);
  return {
    abandoned: why === WHY_ABANDONED,
    parts: notes.parts.length,
    partsLeftOut: unconfirmedPartsAtTheEnd(notes),
    partsLeftOutSentToWowza: unconfirmedPartsAtTheEndSentToWowza(notes),
    lacksSoundThatWowzaGot:
      aPartThatWowzaGotIsGone(notes, written) || (await isMarkedThatSoundIsMissing(folder)),
    evidence: notes.evidence,
    sampleRate: notes.sampleRate,
    startedAtMs: notes.startedAtMs,
    lastStartedAtMs: notes.lastStartedAtMs,
    firstPartBeganAtClock: notes.parts[0]?.beganAtClock ?? 0,
    lastSoundAtClock: lastSoundAt(notes, written),
    laterRecordingOnThisDevice: await wasRecordedAgain(
      parts.runFolder,
      recording,
      sending.holdsAnswered.laterBroadcast,
    ),
    stopPressedAtClock: notes.stopPressedAtClock,
    vorbelsHadTheStopAtClock: sending.vorbelsHadTheStopAtClock,
    recording: null,
    nowClock: parts.clock(),
    made: notes.made,
  };
}

/** Silence is joined in its place. */
function aPartThatWowzaGotIsGone(notes: NotesOfARecording, written: PartsWritten): boolean {
  const { parts } = whatIsJoined(notes);
  return parts.some((part, index) => part.sentToWowza && written[index] === null);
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
